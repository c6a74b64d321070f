import { isRecord } from "../../foundation/json";
import { CommonActions, createNavigationContainerRef, StackActions } from "../../platform/navigation";
import type { MainRoutes, RootRoutes, TabRoutes } from "../../routes/routes";

/** Filled for as long as the root navigator is on the screen. */
export const navigationRef = createNavigationContainerRef<RootRoutes>();

/** The innermost route in sight: a tab, rather than "Main". */
export function currentRoute(): { key: string; name: string; params?: object } | undefined {
  return navigationRef.isReady() ? navigationRef.getCurrentRoute() : undefined;
}

/** Does nothing when the main stack has gone, as it may have by the time that an answer arrives. */
export function openRoute<Name extends keyof MainRoutes>(name: Name, params?: MainRoutes[Name]): void {
  if (!navigationRef.isReady() || !navigationRef.getRootState()?.routeNames.includes(name)) return;
  navigationRef.dispatch(CommonActions.navigate(name, params));
}

/** Closes all that lies over the tabs. */
export function openTab(screen: keyof TabRoutes): void {
  navigationRef.dispatch(StackActions.popTo("Main", { screen }));
}

/** Closes all that lies over the chat's thread, which keeps what is half written in it. False if it is not open. */
export function returnToThread(conversationId: string): boolean {
  const stack = navigationRef.getRootState();
  const thread = stack?.routes.findLast(
    ({ name, params }) =>
      name === "ChatThread" && isRecord(params) && params.conversationId === conversationId,
  );
  if (!stack || !thread) return false;
  const back = StackActions.popTo("ChatThread", { showUnread: true }, { merge: true });
  navigationRef.dispatch({ ...back, source: thread.key, target: stack.key });
  return true;
}

/** Going back from the opened screen lands on the chat list, wherever the user was. */
export function openOverChatsRoot<Name extends keyof MainRoutes>(
  name: Name,
  params?: MainRoutes[Name],
): void {
  openTab("Chats");
  navigationRef.dispatch(StackActions.push(name, params));
}
