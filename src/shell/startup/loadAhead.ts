import { bestEffort } from "../../foundation/async/bestEffort";
import { setTimer } from "../../platform/clock";
import { warmUpDatabase } from "../../platform/database";
import { hasPhoneRunBefore } from "../../platform/page";
import { navigationRef } from "../navigation/navigationRef";
import { MAIN_ROUTES } from "../navigation/tables/rootRoutes";
import { preload } from "../navigation/tables/routeEntry";
import { TAB_ROUTES } from "../navigation/tables/tabRoutes";

/** Lets the first screen be drawn undisturbed. */
const PAUSE_MS = 300;
const NOT_LOADED = "[app] screens not loaded ahead:";

/** Fetches what every session needs while the user looks at the first screen: it opens at once then, offline too. */
export function loadAheadAfterFirstScreen(): void {
  // On a phone that has run before the first screen is most likely the chat list, which should not wait for its script.
  if (hasPhoneRunBefore()) bestEffort(preload(TAB_ROUTES.Chats), NOT_LOADED);
  const stop = navigationRef.addListener("ready", () => {
    stop();
    setTimer(() => {
      warmUpDatabase();
      const everyday = [...Object.values(TAB_ROUTES), MAIN_ROUTES.ChatThread];
      bestEffort(Promise.all(everyday.map(preload)), NOT_LOADED);
    }, PAUSE_MS);
  });
}
