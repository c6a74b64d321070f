import type { ChatDb } from "../../chatdata/db/chatDb";
import type { ConversationMeta } from "../../chatdata/model/conversation";
import type { ChatMessage } from "../../chatdata/model/message";
import type { E2eeState } from "../../chatdata/store/chatState";
import type { ChatWriter } from "../../chatdata/writer/chatWriter";
import type { PendingCounts } from "../../chatdata/writer/sink";
import type { StickerRef } from "../../content/envelope/payloads";
import type { StorageAdvice } from "../../foundation/errors/storageFailure";
import type { TransportEnvelope } from "../../wire/hub";
import type { UserCard } from "../../wire/records";
import type { chatApi } from "../chatApi";
import type { E2ee } from "../e2ee/types";
import type { ChatChannel } from "../hub/chatChannel";
import type { IncomingResult } from "./receive/incomingResult";

/** What the protocol uses of the hub; topics and typing are the engine's business. */
export type ProtocolChannel = Pick<
  ChatChannel,
  "isConnected" | "keepOpen" | "whenConnected" | "send" | "sendRoomKeys" | "ping" | "ack"
>;

export interface ChatProtocolState {
  /** Empty while nobody is signed in. */
  myUserId(): string;
  myDeviceId(): Promise<string>;
  conversations(): Record<string, ConversationMeta>;
  /** A conversation that the store does not hold is treated as direct. */
  conversation(id: string): ConversationMeta | undefined;
  ensureHydrated(): Promise<void>;
  /** Awaited before a message is written, so that the store has a window to put it in. */
  ensureThreadLoaded(conversationId: string): Promise<void>;
}

type PlaceholderSignal =
  | { op: "hold"; conversationId: string; serverId: string; latest: boolean }
  | { op: "release"; conversationId: string; serverId: string }
  | { op: "clear" };

/** The signals that concern no stored row. Everything else reaches the stores through the writer. */
export interface ProtocolSink {
  pendingIncoming(counts: PendingCounts): void;
  e2eeState(state: E2eeState): void;
  storageAdvice(advice: StorageAdvice | undefined): void;
  placeholder(signal: PlaceholderSignal): void;
  typingClearFrom(conversationId: string, userId: string): void;
  usersSeen(users: readonly UserCard[]): void;
  /** The server's whole list of conversations has been stored. */
  conversationsListed(): void;
}

export type LiveKeyLookup = (conversationId: string, sessionId: string) => Promise<string | null | undefined>;

export interface LiveLocationHooks {
  acceptStartKey(conversationId: string, sessionId: string, key: string): Promise<void>;
  acceptRequestedKey(conversationId: string, sessionId: string, key: string): Promise<boolean>;
  answerKeyRequest(
    conversationId: string,
    sessionId: string,
    userId: string,
    deviceId: string,
  ): Promise<void>;
  rememberKeyIfEmpty(conversationId: string, sessionId: string, key: string): Promise<unknown>;
  keyFor: LiveKeyLookup;
}

export interface ChatProtocolHooks {
  groupCallChanged(conversationId: string): void;
  liveLocation: LiveLocationHooks;
  /** A received media message has been stored. */
  incomingMedia(message: ChatMessage): void;
  stickerEmoji(sticker: StickerRef): string | undefined;
  outgoingSent(conversationId: string): void;
  /** A reaction could not be sent, and shows no more. */
  reactionTakenBack(): void;
  /** A moderator has forbidden the user to write. */
  restricted(): unknown;
  deleteOwnMedia(blobIds: string[]): Promise<unknown>;
  /** Completes with true when the media send queue took the retry. */
  retryMedia(msgId: string): Promise<boolean>;
  /** Hears of every envelope from the socket, once it has been handled. */
  incomingIngested(
    ref: Pick<TransportEnvelope, "id" | "conversationId" | "senderId">,
    result: IncomingResult,
  ): void;
}

export type ProtocolE2ee = Pick<
  E2ee,
  | "fetchStatus"
  | "activateThisDevice"
  | "repairMissingLocalKeys"
  | "topUpOneTimeKeysIfNeeded"
  | "frankEnvelope"
  | "openFranking"
  | "encryptTo"
  | "encryptForDevice"
  | "decryptFrom"
  | "decryptAhead"
  | "clearDecryptJournalEntries"
  | "encryptGroupMessage"
  | "markRoomKeysShared"
  | "resetGroupSession"
  | "handleRoomKey"
  | "exportGroupKeyAt"
  | "checkKeyOwner"
  | "decryptGroupWithIndex"
  | "devicesOf"
>;

export interface ChatProtocolDeps {
  /** Works on the account that is signed in at the moment of a call. */
  db: ChatDb;
  writer: ChatWriter;
  sink: ProtocolSink;
  state: ChatProtocolState;
  api: Pick<typeof chatApi, "getConversations" | "getConversation" | "ackMessages">;
  e2ee: ProtocolE2ee;
  hooks: ChatProtocolHooks;
  /** Without it, messages of unknown kinds are never read again. */
  appBuild?(): string;
  /** The server's time. What is written here gets it anew when it has been sent, and should not move by that. */
  now(): number;
}
