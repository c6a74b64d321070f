/*
 * Offers the internal app state in React Native's shape; listeners for events other than "change"
 * get a subscription that does nothing.
 */
import { type AppStateStatus, currentAppState, onAppState } from "../internal/appState";
import type { Subscription } from "../internal/listeners";

export const AppState = {
  isAvailable: true,
  get currentState(): AppStateStatus {
    return currentAppState();
  },
  addEventListener(event: string, listener: (state: AppStateStatus) => void): Subscription {
    return event === "change" ? onAppState(listener) : { remove() {} };
  },
};
