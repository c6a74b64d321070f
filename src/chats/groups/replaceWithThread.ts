import type { ChatThreadParams, MainNavigation } from "../../routes/routes";

/** Does nothing when the user has left meanwhile: `replace` would take away whatever screen is on top now. */
export function replaceWithThread(navigation: MainNavigation, thread: ChatThreadParams): void {
  if (navigation.isFocused()) navigation.replace("ChatThread", thread);
}
