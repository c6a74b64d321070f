import type { IncomingCallParams, IncomingGroupCallParams } from "../../../routes/routes";
import { nothing, nothingLater, nothingToStop, type ReadableStore, type Stop, unchanging } from "./defaults";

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
  hydrateGroupCalls(): Promise<void>;
  hydrateCallHistory(): Promise<void>;
  /** Forgets the calls that the hydration turned into missed ones, and returns their ids. */
  takeBecameMissed(): string[];
  isCallStillRinging(call: IncomingCallParams): boolean;
  isGroupCallStillRinging(invite: IncomingGroupCallParams): boolean;
  clearIncomingCall(): void;
  dismissGroupCallInvite(callId: string, reason: string): void;
  setCallScreenMode(on: boolean): void;

  /** The handlers of pushes and notification events that live as long as the process. */
  setUpPushHandlers(): void;
  handleHmsHeadlessMessage(message: unknown): Promise<void>;
  setupForegroundHandler(): Stop;
  requestNotificationPermission(): Promise<boolean>;
  canShowFullScreenCall(): Promise<boolean>;
  applyInitialNotification(): Promise<void>;
}

export const quietCalls: CallPorts = {
  callStore: unchanging({}),
  unseenMissedCalls: unchanging(0),
  setUpConferenceKit: nothing,
  hydrateGroupCalls: nothingLater,
  hydrateCallHistory: nothingLater,
  takeBecameMissed: () => [],
  isCallStillRinging: () => true,
  isGroupCallStillRinging: () => true,
  clearIncomingCall: nothing,
  dismissGroupCallInvite: nothing,
  setCallScreenMode: nothing,

  setUpPushHandlers: nothing,
  handleHmsHeadlessMessage: nothingLater,
  setupForegroundHandler: nothingToStop,
  requestNotificationPermission: async () => true,
  canShowFullScreenCall: async () => true,
  applyInitialNotification: nothingLater,
};
