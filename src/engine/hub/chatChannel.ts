import type { Stop } from "../../foundation/async/stop";
import type {
  DevicePayload,
  RealtimeEvent,
  SendMessageRequest,
  SendMessageResult,
  TransportEnvelope,
  TypingAction,
} from "../../wire/hub";
import {
  attach,
  awaitConnected,
  detach,
  invokeIfConnected,
  isConnected,
  keepOpen,
  requireConnected,
} from "./appHub";
import { invoke } from "./hubConnection";

interface ChatChannelCallbacks {
  onMessage(envelope: TransportEnvelope): void;
  /** Everything that was waiting for this device has been delivered. */
  onDrainComplete(): void;
  onRealtimeEvent(event: RealtimeEvent): void;
  onConnected(): void;
}

/** The chat's use of the hub. A call that cannot get its connection fails with `HubDisconnectedError`. */
export interface ChatChannel {
  /** Completes when the first connection attempt is over; may be called again. */
  start(): Promise<void>;
  stop(): Promise<void>;
  isConnected(): boolean;
  /** See `appHub`. */
  keepOpen(): Stop;

  // These wait a while for the connection; an edit, a deletion or a reaction does not where there is no network.
  whenConnected(request: Pick<SendMessageRequest, "service">): Promise<void>;
  send(request: SendMessageRequest): Promise<SendMessageResult>;
  sendRoomKeys(conversationId: string, keys: DevicePayload[], megolmSessionId?: string): Promise<void>;
  ping(): Promise<void>;

  // These fail at once without it.
  ack(ids: string[]): Promise<void>;
  watchConversation(conversationId: string): Promise<void>;
  watchUser(userId: string): Promise<void>;
  watchCall(callId: string): Promise<void>;

  // These are skipped without it.
  unwatchConversation(): Promise<void>;
  unwatchUser(): Promise<void>;
  unwatchCall(): Promise<void>;
  setTyping(conversationId: string, action: TypingAction): Promise<void>;
  sendCallReaction(callId: string, emoji: string, count: number): Promise<void>;
}

const connectedNow = () => requireConnected("канал не подключён");

export function createChatChannel(callbacks: ChatChannelCallbacks): ChatChannel {
  return {
    start: () =>
      attach("chat", {
        events: {
          receiveMessage: callbacks.onMessage,
          drainComplete: callbacks.onDrainComplete,
          realtimeEvent: callbacks.onRealtimeEvent,
        },
        onConnected: callbacks.onConnected,
      }),
    stop: () => detach("chat"),
    isConnected,
    keepOpen,

    whenConnected: async ({ service }) => void (await awaitConnected({ hasty: service })),
    send: async (request) => invoke(await awaitConnected({ hasty: request.service }), "SendMessage", request),
    sendRoomKeys: async (conversationId, keys, megolmSessionId) =>
      invoke(await awaitConnected(), "SendRoomKeys", { conversationId, keys, megolmSessionId }),
    ping: async () => invoke(await awaitConnected(), "Ping"),

    ack: async (ids) => invoke(connectedNow(), "AckMessages", ids),
    watchConversation: async (id) => invoke(connectedNow(), "WatchConversation", id),
    watchUser: async (id) => invoke(connectedNow(), "WatchUser", id),
    watchCall: async (id) => invoke(connectedNow(), "WatchCall", id),

    unwatchConversation: () => invokeIfConnected("UnwatchConversation"),
    unwatchUser: () => invokeIfConnected("UnwatchUser"),
    unwatchCall: () => invokeIfConnected("UnwatchCall"),
    setTyping: (conversationId, action) => invokeIfConnected("SetTyping", { conversationId, action }),
    sendCallReaction: (callId, emoji, count) =>
      invokeIfConnected("SendCallReaction", { callId, emoji, count }),
  };
}
