import type { ConversationType } from "./chat";
import type { DeviceAddress, IsoTime } from "./records";
import type { DifferencePage } from "./updates";

export type EnvelopeKind = "olm_message" | "megolm_message" | "olm_room_key";

/** One ciphertext on its way to one device. It is delivered again until that device acknowledges its id. */
export interface TransportEnvelope {
  id: string;
  conversationId: string;
  conversationType: ConversationType;
  senderId: string;
  senderDeviceId: string;
  envelopeKind: EnvelopeKind;
  encryptedPayload: string;
  createdAt: IsoTime;
  service?: true;
  frankingCommitment?: string;
  frankingTag?: string;
}

export interface DevicePayload extends DeviceAddress {
  identityKey: string;
  encryptedPayload: string;
}

export type SendMessageRequest = {
  conversationId: string;
  frankingCommitment?: string;
  /**
   * This marks an edit, a reaction and the like, which move no read marks and do not count as the chat's last
   * message.
   */
  service?: true;
  /** Missing: every recipient gets a push. Empty: nobody does. */
  pushTo?: string[];
  pushPriority?: "normal";
} & (
  | { envelopeKind: "olm_message"; payloads: DevicePayload[] }
  | { envelopeKind: "megolm_message"; encryptedPayload: string; megolmSessionId: string }
);

export interface SendMessageResult {
  messageId: string;
  createdAt: IsoTime;
}

export interface SendRoomKeysRequest {
  conversationId: string;
  keys: DevicePayload[];
  /** The server notes the devices as holders of this session. */
  megolmSessionId?: string;
}

export type TypingAction =
  "typing" | "recordVoice" | "recordVideoNote" | "uploadPhoto" | "uploadVideo" | "uploadFile" | "cancel";

/** A realtime event goes only to those who watch its conversation, user or call, and is never stored. */
export type RealtimeEvent =
  | { type: "userTyping"; conversationId: string; userId: string; action: TypingAction }
  | { type: "userPresenceChanged"; userId: string }
  | { type: "userMoodChanged"; userId: string }
  | {
      type: "liveLocationPoint";
      conversationId: string;
      sessionId: string;
      userId: string;
      deviceId: string;
      updatedAt: IsoTime;
      ciphertext: string;
    }
  | {
      type: "groupCallParticipants";
      conversationId: string;
      callId: string;
      participants: { userId: string }[];
      ended?: true;
    }
  | { type: "callReaction"; callId: string; userId: string; deviceId: string; emoji: string; count: number };

/** What a device may ask of the hub. */
export interface HubMethods {
  SendMessage(request: SendMessageRequest): SendMessageResult;
  SendRoomKeys(request: SendRoomKeysRequest): void;
  AckMessages(ids: string[]): void;
  SetTyping(request: { conversationId: string; action: TypingAction }): void;
  WatchConversation(conversationId: string): void;
  UnwatchConversation(): void;
  WatchUser(userId: string): void;
  UnwatchUser(): void;
  WatchCall(callId: string): void;
  UnwatchCall(): void;
  SendCallReaction(request: { callId: string; emoji: string; count: number }): void;
  Subscribe(pts: string | null, limit: number): DifferencePage;
  Ack(pts: string): void;
  Ping(): void;
}

/** What the hub tells a device, with the arguments of each event. */
export interface HubEvents {
  receiveMessage: [envelope: TransportEnvelope];
  /** This is sent once on each connection, after the backlog, even when that was empty. */
  drainComplete: [];
  updatesAvailable: [];
  realtimeEvent: [event: RealtimeEvent];
}
