import { warmUpDatabase } from "../platform/database";
import { preparePlatform } from "../platform/start";

// The app is loaded only once this tab holds the profile: a second tab must not touch its storage.
void preparePlatform()
  .then(warmUpDatabase)
  .then(() => import("./entry"))
  .then(({ launchApp }) => launchApp());
