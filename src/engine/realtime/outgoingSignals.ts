// What the device tells the hub besides messages. None of it is stored or repeated, and none of it is sent
// while the chat is stopped.

import { diagLog } from "../../foundation/diagnostics/diagLog";
import { toText } from "../../foundation/toText";
import type { TypingAction } from "../../wire/hub";
import type { ChatChannel } from "../hub/chatChannel";

let channel: ChatChannel | undefined;

/** The chat engine gives its channel when it starts, and `undefined` when it stops. */
export function setSignalChannel(next: ChatChannel | undefined): void {
  channel = next;
}

/** Never fails. */
export async function setTyping(conversationId: string, action: TypingAction): Promise<void> {
  await channel
    ?.setTyping(conversationId, action)
    .catch((error) => diagLog("typing", `setTyping не прошёл: ${toText(error)}`));
}

/** Never fails. */
export async function sendCallReaction(callId: string, emoji: string, count: number): Promise<void> {
  await channel
    ?.sendCallReaction(callId, emoji, count)
    .catch((error) => diagLog("callReaction", `не ушла: ${toText(error)}`));
}

/** A watch that finds no connection is no failure: the next connect sends it. */
const connectedChannel = () => (channel?.isConnected() ? channel : undefined);

export const watchConversation = async (id: string) => connectedChannel()?.watchConversation(id);
export const watchUser = async (id: string) => connectedChannel()?.watchUser(id);
export const watchCall = async (id: string) => connectedChannel()?.watchCall(id);

export const unwatchConversation = async () => channel?.unwatchConversation();
export const unwatchUser = async () => channel?.unwatchUser();
export const unwatchCall = async () => channel?.unwatchCall();
