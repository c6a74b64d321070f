import { warmUpDatabase } from "../platform/database";
import {
  dressPage,
  hasPhoneRunBefore,
  loadSystemFont,
  needsDesk,
  offerDeskWhenWidened,
  openDesk,
  startOver,
} from "../platform/page";
import { preparePlatform } from "../platform/start";

async function runApp(): Promise<void> {
  offerDeskWhenWidened();
  const font = loadSystemFont();
  // The app is loaded only once this tab holds the profile: a second tab must not touch its storage.
  await preparePlatform();
  // At a first visit the database's code would take half of the line from the app's own, so it comes later.
  if (hasPhoneRunBefore()) warmUpDatabase();
  const [{ launchApp }] = await Promise.all([import("./entry").catch(startOver), font]);
  launchApp();
}

dressPage();
void (needsDesk() ? openDesk() : runApp());
