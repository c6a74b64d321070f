/*
 * Keeps the app's state and tells listeners when it changes. The page's visibility yields only
 * "active" or "background"; "inactive" can come only through `reportAppState`.
 */
import { createListeners, type Subscription } from "./listeners";
import { isNode } from "./runtime";

export type AppStateStatus = "active" | "background" | "inactive";

const listeners = createListeners<AppStateStatus>();
/** What the listeners heard last; while nobody listens, the page is asked. */
let reported: AppStateStatus | undefined;

export function currentAppState(): AppStateStatus {
  return reported ?? stateOfPage();
}

export function onAppState(listener: (state: AppStateStatus) => void): Subscription {
  // Fixes the state before the page changes. Otherwise the first event would compare the new
  // visibility with itself and be dropped.
  reported = currentAppState();
  if (!isNode) document.addEventListener("visibilitychange", reportPageState);
  return listeners.add(listener);
}

export function reportAppState(state: AppStateStatus): void {
  if (state === currentAppState()) return;
  reported = state;
  listeners.emit(state);
}

function reportPageState(): void {
  reportAppState(stateOfPage());
}

function stateOfPage(): AppStateStatus {
  return isNode || document.visibilityState === "visible" ? "active" : "background";
}
