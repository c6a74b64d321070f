import { bestEffort } from "../../foundation/async/bestEffort";
import { untilDone } from "../../foundation/async/retries";
import { setTimer } from "../../platform/clock";
import { warmUpDatabase } from "../../platform/database";
import { hasPhoneRunBefore } from "../../platform/page";
import { navigationRef } from "../navigation/navigationRef";
import { MAIN_ROUTES } from "../navigation/tables/rootRoutes";
import { preload } from "../navigation/tables/routeEntry";
import { TAB_ROUTES } from "../navigation/tables/tabRoutes";
import { preloadCalls } from "../overlays/ActiveCallLayer";

/** Lets the first screen be drawn undisturbed. */
const PAUSE_MS = 300;
const NOT_LOADED = "[app] screens not loaded ahead:";

/** What people need at a moment without a connection, or while a caller waits. It comes one after the other. */
const NEEDED_AT_ONCE: readonly (() => Promise<unknown>)[] = [
  () => preload(MAIN_ROUTES.IncomingGroupCall),
  preloadCalls,
  async () => (await import("../../platform/mediaScripts")).preloadMediaScripts(),
  () => import("../../media/videoNote/VideoNoteRecorder"),
];

async function loadAhead(): Promise<void> {
  const everyday = [...Object.values(TAB_ROUTES), MAIN_ROUTES.ChatThread];
  await Promise.all(everyday.map(preload));
  for (const load of NEEDED_AT_ONCE) await load();
  // All other screens together are a tenth more, and whoever has no connection opens them too.
  for (const screen of Object.values(MAIN_ROUTES)) await preload(screen);
}

/** Fetches what a session may need while the user looks at the first screen: it opens at once then, offline too. */
export function loadAheadAfterFirstScreen(): void {
  // On a phone that has run before the first screen is most likely the chat list, which should not wait for its script.
  if (hasPhoneRunBefore()) bestEffort(preload(TAB_ROUTES.Chats), NOT_LOADED);
  const stop = navigationRef.addListener("ready", () => {
    stop();
    setTimer(() => {
      warmUpDatabase();
      untilDone(loadAhead, NOT_LOADED);
    }, PAUSE_MS);
  });
}
