import type { IncomingCallParams, IncomingGroupCallParams } from "../../../routes/routes";
import { nothing, nothingLater, type ReadableStore, unchanging } from "./defaults";

export interface ActiveCallRef {
  id: string;
  /** "groupCall" for a group; anything else is a call between two. */
  type: string;
}

export interface Calls {
  incomingCall?: IncomingCallParams | null;
  incomingGroupCall?: IncomingGroupCallParams | null;
  activeCall?: ActiveCallRef | null;
}

/** Calls and notifications. */
export interface CallPorts {
  callStore: ReadableStore<Calls>;
  unseenMissedCalls: ReadableStore<number>;
  setUpConferenceKit(): void;
  hydrateCallHistory(): Promise<void>;
  /** Forgets the calls that the hydration turned into missed ones, and returns their ids. */
  takeBecameMissed(): string[];
  isCallStillRinging(call: IncomingCallParams): boolean;
  clearIncomingCall(): void;
  setCallScreenMode(on: boolean): void;
}

export const quietCalls: CallPorts = {
  callStore: unchanging({}),
  unseenMissedCalls: unchanging(0),
  setUpConferenceKit: nothing,
  hydrateCallHistory: nothingLater,
  takeBecameMissed: () => [],
  isCallStillRinging: () => true,
  clearIncomingCall: nothing,
  setCallScreenMode: nothing,
};
