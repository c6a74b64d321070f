import { useCallback, useRef, useState, useSyncExternalStore } from "react";
import type { JitsiConferenceHandle } from "./JitsiConference";
import { type GetStore, subscribeToStore } from "./kitStore";
import { type CallSnapshot, createSnapshotCache } from "./snapshot";

/** The `ref` for a `JitsiConference`, and a way to its store that keeps its identity. */
export function useConference() {
  const conference = useRef<JitsiConferenceHandle>(null);
  const getStore: GetStore = useCallback(() => conference.current?.getStore(), []);
  return { conference, getStore };
}

/** Another `getStore` subscribes anew. */
export function useJitsiCallState(getStore: GetStore): CallSnapshot {
  const [snapshotOf] = useState(createSnapshotCache);
  const subscribe = useCallback((onChange: () => void) => subscribeToStore(getStore, onChange), [getStore]);
  return useSyncExternalStore(subscribe, () => snapshotOf(getStore()?.getState()));
}
