import { createListeners } from "../listeners";
import type { ConferenceAction, ConferenceProps, ConferenceState, ConferenceStore } from "./state";

/** Node has no WebRTC. There a test plays the conference, and reads what the app asked of it. */
export const scriptedConference = {
  state: {} as ConferenceState,
  hasStore: true,
  props: undefined as ConferenceProps | undefined,
  dispatched: [] as ConferenceAction[],
  changes: createListeners<void>(),
};

export const scriptedStore: ConferenceStore = {
  getState: () => scriptedConference.state,
  dispatch: (action) => void scriptedConference.dispatched.push(action),
  subscribe: (listener) => scriptedConference.changes.add(listener).remove,
};
