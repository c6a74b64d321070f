import { quietly } from "../../foundation/async/quietly";
import { setRepeating } from "../../platform/clock";
import type { ConferenceAction, ConferenceStore } from "../../platform/conference";

/** Gives undefined before the kit has made its store, and after its view is gone. */
export type GetStore = () => ConferenceStore | undefined;

export const STORE_POLL_MS = 100;

/** Waits for the store if need be. The listener runs once as soon as it is there, and then at every change. */
export function subscribeToStore(getStore: GetStore, listener: () => void): () => void {
  let stop = () => {};
  function attach(): boolean {
    const store = getStore();
    if (!store) return false;
    stop();
    stop = store.subscribe(listener);
    listener();
    return true;
  }
  if (!attach()) stop = setRepeating(attach, STORE_POLL_MS);
  return () => stop();
}

/** Never throws: nothing that the kit does may keep a call from ending. */
export function dispatchSafely(getStore: GetStore, action: ConferenceAction): void {
  void quietly(new Promise((resolve) => resolve(getStore()?.dispatch(action))));
}
