/*
 * Launches the app on import and hands a test the functions that send, read and count messages
 * without touching the screens. Chats are looked up in the live store at each call, so the results
 * follow what the app has received so far. The app is ready once it is connected and its
 * encryption state is "this-device", and sending is meant to come after that.
 */
import { useChatStore } from "../../../src/chatdata/chatData";
import { chatDbLazy } from "../../../src/chatdata/db/handle";
import { contactActions } from "../../../src/chats/actions/contactActions";
import { groupActions } from "../../../src/chats/actions/groupActions";
import { encodeTextEnvelope } from "../../../src/content/envelope/encode";
import { sendPreparedEnvelope, sendTextMessage } from "../../../src/engine/chatEngine";
import { isConnected } from "../../../src/engine/hub/appHub";
import { uuid } from "../../../src/platform/random";
import { testPlatform } from "../../../src/platform/testing";
import { myUserId } from "../../../src/session/account/myUserId";
import { launchApp } from "../../../src/shell/entry";

// The whole app, with its messaging in reach of a test that does not go through the screens.

export { watchEventLoop } from "../../../bench/messaging/eventLoop";
export { resolveDirectConversation } from "../../../src/chats/actions/directChats";
export { flushAcks } from "../../../src/engine/chatEngine";
export { isConnected, myUserId };

launchApp();

export const { invite, accept } = contactActions;

/**
 * Gives undefined for a chat that the store does not hold yet.
 */
export const conversation = (chat: string) => useChatStore.getState().conversations[chat];
export const isReady = () => isConnected() && useChatStore.getState().e2eeState === "this-device";
export const createGroup = (userIds: string[]) => groupActions.create(uuid(), "Group", userIds);

export async function write(chat: string, bodies: readonly string[]): Promise<void> {
  // Each send is awaited before the next, so they start in the order of the bodies, and a failure
  // stops the rest.
  for (const body of bodies) await sendTextMessage(chat, conversation(chat)?.peerUserId, { body });
}

/** The same for whoever receives them, and much quicker: the writer keeps no rows. */
export async function pourOut(chat: string, bodies: readonly string[]): Promise<void> {
  for (const body of bodies) {
    // The same id goes into the envelope and to the sender, so that both speak of one message.
    const id = uuid();
    await sendPreparedEnvelope(
      chat,
      conversation(chat)?.peerUserId,
      id,
      encodeTextEnvelope(chat, { body }, id),
    );
  }
}

export async function storedBodies(chat: string): Promise<string[]> {
  // Reads the database and not the store, up to 100,000 messages.
  return (await chatDbLazy.getRecentMessages(chat, 100_000)).map(({ body }) => body);
}

export function setOnline(isOnline: boolean): void {
  // The route to the page's own origin and the reported connection change together; with just one
  // of them changed, the app would be told one thing and meet another.
  testPlatform.network.route(location.origin, isOnline ? location.origin : null);
  testPlatform.network.set({ isConnected: isOnline, type: isOnline ? "wifi" : "none" });
}
