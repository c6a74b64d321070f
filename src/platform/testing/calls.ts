/*
 * Lets a test play the conference and read what the app did with calls and sounds. Changes of
 * state go through `setSlices`, which stores them first and then notifies the listeners inside
 * `rendered`.
 */
import { callRecords } from "../internal/callRecords";
import { scriptedConference as conference } from "../internal/conference/scripted";
import type { ConferenceState } from "../internal/conference/state";
import { rendered } from "./rendered";

function setSlices(slices: ConferenceState): void {
  // Slices that are not named keep their values, and the former state object stays unchanged.
  conference.state = { ...conference.state, ...slices };
  rendered(() => conference.changes.emit());
}

/**
 * `conference.state` is replaced on each change, so the proxy looks it up on every access.
 */
const liveState = new Proxy<ConferenceState>(
  {},
  {
    get: (_, slice) => Reflect.get(conference.state, slice),
    set(_, slice, value) {
      setSlices({ [slice]: value });
      // Anything falsy would make the assignment throw in a module.
      return true;
    },
  },
);

export const callControls = {
  /** In Node only; in a page the conference is real. */
  conference: {
    /** Setting a slice notifies the store's listeners. */
    state: liveState,
    /** Sets several slices in one change. */
    set: setSlices,
    dispatched: conference.dispatched,
    /** What the app opened the room with. */
    get props() {
      return conference.props;
    },
    set hasStore(hasStore: boolean) {
      conference.hasStore = hasStore;
    },
    readyToClose: () => rendered(() => conference.props?.eventListeners.onReadyToClose?.()),
  },
  ongoingCall: {
    get shown() {
      return callRecords.ongoing;
    },
  },
  sounds: {
    played: callRecords.played,
    // Two loaded sounds of one name are listed twice.
    sounding: () => [...callRecords.sounding].map(({ name }) => name),
  },
  isKeptAwake: () => callRecords.wakeLocks > 0,
};

export function resetCalls(): void {
  Object.assign(conference, { state: {}, hasStore: true, props: undefined });
  // Emptied in place, since `callControls` holds this very array.
  conference.dispatched.length = 0;
  callRecords.ongoing = undefined;
  callRecords.played.length = 0;
  callRecords.sounding.clear();
}
