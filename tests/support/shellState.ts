/*
 * Brings the app's shared stores and the test platform into a known state, and supplies a user and
 * calls to fill them with. The stores outlive a single test, so the reset belongs before each one.
 * Afterwards the setters change a store through `settle`, so that what is on screen has reacted by
 * the time they resolve.
 */
import { act } from "@testing-library/react";
import { leaveAccountCalls } from "../../src/calls/signalling/runner";
import {
  type ActiveDirectCall,
  type ActiveGroupCall,
  type Calls,
  useCallStore,
} from "../../src/calls/state/callStore";
import { useChatStore } from "../../src/chatdata/chatData";
import { useUserDirectoryStore } from "../../src/chatdata/directory/userDirectoryStore";
import { useContactsStore } from "../../src/chats/contacts/contactsStore";
import type { StoreApi } from "../../src/platform/store";
import { testPlatform } from "../../src/platform/testing";
import { usePendingNavStore } from "../../src/routes/pendingNavigation";
import { type AuthState, useAuthStore } from "../../src/session/account/authStore";
import { type AuthUser, authUserFromFull } from "../../src/session/account/authUser";
import { useBootstrapStore } from "../../src/session/account/bootstrapStore";
import { useAppConfigStore } from "../../src/session/config/appConfigStore";
import { useUpdateStore } from "../../src/session/config/updateStore";
import { useAccountPinStore } from "../../src/session/pin/accountPinStore";
import { fullUser } from "./scriptedPhone";

/**
 * `true` replaces the state instead of merging into it, so keys that a test added go too.
 */
function resetStore<State>(store: StoreApi<State>): void {
  store.setState(store.getInitialState(), true);
}

/** For `beforeEach`: a device without a network and without a user. */
export function resetShell(): void {
  testPlatform.reset();
  // The promise never settles, so a request neither succeeds nor fails, and no late answer
  // disturbs a test.
  testPlatform.http.answer(() => new Promise(() => {}));
  resetStore(useCallStore);
  // Nothing waits for this promise, since the reset is synchronous; the resets below go on at
  // once.
  void leaveAccountCalls({ keepDisk: true });
  resetStore(useAuthStore);
  resetStore(useAccountPinStore);
  resetStore(useAppConfigStore);
  resetStore(useBootstrapStore);
  resetStore(useChatStore);
  resetStore(useContactsStore);
  resetStore(usePendingNavStore);
  resetStore(useUpdateStore);
  resetStore(useUserDirectoryStore);
}

/** Makes a change, and waits until React and the promises that it set off have caught up. */
export async function settle(change?: () => unknown): Promise<void> {
  // Awaiting the change inside `act` covers a promise that it returns; if it throws, `settle`
  // rejects.
  await act(async () => void (await change?.()));
  // A timer fires only after the promise callbacks already queued. Under fake timers this waits
  // until someone advances them.
  await act(() => new Promise((resolve) => setTimeout(resolve)));
}

/**
 * `changes` are laid over the converted user, so they take the fields of `AuthUser`, not of
 * `FullUser`.
 */
export const user = (changes: Partial<AuthUser> = {}) => ({
  ...authUserFromFull(fullUser("anna"), null),
  ...changes,
});
export const setSession = (session: Partial<AuthState>) => settle(() => useAuthStore.setState(session));
/**
 * Starts from the initial state, unlike `setSession`, which merges: calls set earlier are gone
 * unless given again.
 */
export const setCalls = (calls: Partial<Calls>) =>
  settle(() => useCallStore.setState({ ...useCallStore.getInitialState(), ...calls }));

export const CALL = { callId: "call", callerId: "boris", callerName: "Boris", video: false };
export const DIALLING = { id: "dialling", userId: "boris", name: "Boris", video: false };
export const JOINING = { conversationId: "team", name: "Team" };
/**
 * Has the call and conversation ids of `ACTIVE_GROUP_CALL`, so it invites to that very call.
 */
export const INVITE = { callId: "meeting", conversationId: "team", inviterId: "boris", title: "Team" };
const ROOM = { roomId: "room", jitsiJwt: "token", jitsiServerUrl: "http://localhost" };
/**
 * Its id differs from that of `CALL`, so the two count as separate calls although Boris is the
 * peer in both.
 */
export const ACTIVE_CALL: ActiveDirectCall = {
  type: "phoneCall",
  id: "running",
  adminId: "boris",
  video: false,
  peerName: "Boris",
  peerUserId: "boris",
  ...ROOM,
};
export const ACTIVE_GROUP_CALL: ActiveGroupCall = {
  type: "groupCall",
  id: "meeting",
  conversationId: "team",
  title: "Team",
  isModerator: false,
  video: false,
  ...ROOM,
};
