import { bestEffort } from "../../foundation/async/bestEffort";
import { setTimer } from "../../platform/clock";
import { warmUpDatabase } from "../../platform/database";
import { navigationRef } from "../navigation/navigationRef";
import { MAIN_ROUTES } from "../navigation/tables/rootRoutes";
import { preload } from "../navigation/tables/routeEntry";
import { TAB_ROUTES } from "../navigation/tables/tabRoutes";

/** Lets the first screen be drawn undisturbed. */
const PAUSE_MS = 300;

/** Fetches what every session needs while the user looks at the first screen: it opens at once then, offline too. */
export function loadAheadAfterFirstScreen(): void {
  const stop = navigationRef.addListener("ready", () => {
    stop();
    setTimer(() => {
      warmUpDatabase();
      const everyday = [...Object.values(TAB_ROUTES), MAIN_ROUTES.ChatThread];
      bestEffort(Promise.all(everyday.map(preload)), "[app] screens not loaded ahead:");
    }, PAUSE_MS);
  });
}
