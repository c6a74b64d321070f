/*
 * Maps each method name a connected client may call to two functions: one turns the raw argument
 * array into a checked tuple, the other does the work with it. invokeHubMethod finds the pair,
 * asks for an admitted device unless the entry is marked pending, and then checks the arguments
 * and runs the handler. The watch handlers share no table: each writes one id on the caller's own
 * connection, and SetTyping reads that id back from the connections of the other members. Whatever
 * throws on the way reaches the socket code, which answers with a failure record.
 */
import { MAX_ENCRYPTED_PAYLOAD_LENGTH, MAX_IDS_PER_ACK } from "../../src/wire/constants";
import type { HubMethods, SendMessageRequest } from "../../src/wire/hub";
import { CALL_REACTIONS, SERIES_COUNT, SINGLE_COUNT } from "../../src/wire/phone";
import type { Caller } from "../backend";
import { ownCall } from "../calls/directCalls";
import { sendCallReaction } from "../calls/reactions";
import { isReadOnly, memberAccounts, membershipOf } from "../chats/conversations";
import { connectionsOf } from "../contacts/presence";
import {
  type Check,
  flag,
  id,
  list,
  longText,
  nullable,
  object,
  oneOf,
  optional,
  positive,
  record,
  text,
  where,
} from "../core/checks";
import { refuse } from "../core/refusal";
import { acknowledge } from "../messaging/queue";
import { sendMessage, sendRoomKeys } from "../messaging/send";
import { requireAdmitted } from "../sessions/authenticate";
import { readPage } from "../updates/pages";
import type { HubConnection } from "./connection";

export interface HubCaller extends Caller {
  connection: HubConnection;
}

type Name = keyof HubMethods;
type Arguments = { [N in Name]: Parameters<HubMethods[N]> };

/**
 * The type parameter ties the two functions together: what input returns is exactly what run takes
 * after the caller.
 */
interface HubMethod<N extends Name> {
  /** Also for a device that waits to be let in. */
  access?: "pending";
  input(args: unknown[]): Arguments[N];
  run(caller: HubCaller, ...args: Arguments[N]): ReturnType<HubMethods[N]>;
}

const none = (): [] => [];
/**
 * Takes the first argument and ignores the rest. A missing one reaches the check as undefined, so
 * the check itself decides whether that is acceptable.
 */
const one =
  <T>(check: Check<T>) =>
  ([value]: unknown[]): [T] => [check(value)];

const encryptedPayload: Check<string> = (value) => {
  const payload = longText(value);
  return payload.length <= MAX_ENCRYPTED_PAYLOAD_LENGTH ? payload : refuse("CHAT_PAYLOAD_TOO_LARGE");
};

const devicePayloads = list(object({ userId: id, deviceId: id, identityKey: id, encryptedPayload }));

const messageHead = {
  conversationId: id,
  frankingCommitment: optional(text),
  // An explicit false becomes undefined, so the handlers see no difference between a false flag
  // and an absent one.
  service: (value: unknown) => optional(flag)(value) || undefined,
  pushTo: optional(list(id)),
  pushPriority: optional(oneOf("normal")),
};
const olmMessage = object({ ...messageHead, envelopeKind: oneOf("olm_message"), payloads: devicePayloads });
const megolmMessage = object({
  ...messageHead,
  envelopeKind: oneOf("megolm_message"),
  encryptedPayload,
  megolmSessionId: id,
});

/**
 * A kind that is neither of the two, or is absent, also goes to megolmMessage, where oneOf turns
 * it down.
 */
const message: Check<SendMessageRequest> = (value) =>
  record(value).envelopeKind === "olm_message" ? olmMessage(value) : megolmMessage(value);

const typingAction = oneOf(
  "typing",
  "recordVoice",
  "recordVideoNote",
  "uploadPhoto",
  "uploadVideo",
  "uploadFile",
  "cancel",
);

const reactionCount = where(positive, (count) => count === SINGLE_COUNT || count === SERIES_COUNT);

/**
 * The mapped type makes the compiler demand an entry for every name in HubMethods, with matching
 * arguments and result.
 */
const hubMethods: { [N in Name]: HubMethod<N> } = {
  SendMessage: { input: one(message), run: sendMessage },
  SendRoomKeys: {
    input: one(object({ conversationId: id, keys: devicePayloads, megolmSessionId: optional(id) })),
    run: sendRoomKeys,
  },
  AckMessages: { input: one(list(id, MAX_IDS_PER_ACK)), run: acknowledge },

  SetTyping: {
    input: one(object({ conversationId: id, action: typingAction })),
    run(caller, { conversationId, action }) {
      const { backend, account } = caller;
      const { conversation } = membershipOf(caller, conversationId);
      // These cases end quietly: the typist gets an ordinary answer, and nobody is notified.
      if (conversation.closed || isReadOnly(conversation, account)) return;
      // If Ann types and Ben has a phone open on this conversation and a tablet on another, only
      // Ben's phone hears of it. Ann's other devices are left out with her account.
      const watchers = memberAccounts(backend, conversation)
        .filter((member) => member !== account)
        .flatMap((member) => connectionsOf(backend, member))
        .filter(({ watchedConversationId }) => watchedConversationId === conversationId);
      for (const watcher of watchers) {
        watcher.emit("realtimeEvent", { type: "userTyping", conversationId, userId: account.id, action });
      }
    },
  },
  WatchConversation: {
    input: one(id),
    run(caller, conversationId) {
      // The lookup runs before the assignment, so if it throws, the connection goes on watching
      // what it watched before. There is one field, so a second conversation replaces the first.
      caller.connection.watchedConversationId = membershipOf(caller, conversationId).conversation.id;
    },
  },
  UnwatchConversation: {
    input: none,
    run({ connection }) {
      connection.watchedConversationId = undefined;
    },
  },
  // Anybody may be watched; whether the watcher may hear of them is judged at each event.
  WatchUser: {
    input: one(id),
    run({ connection }, userId) {
      connection.watchedUserId = userId;
    },
  },
  UnwatchUser: {
    input: none,
    run({ connection }) {
      connection.watchedUserId = undefined;
    },
  },
  WatchCall: {
    input: one(id),
    run(caller, callId) {
      caller.connection.watchedCallId = ownCall(caller, callId).id;
    },
  },
  UnwatchCall: {
    input: none,
    run({ connection }) {
      connection.watchedCallId = undefined;
    },
  },
  SendCallReaction: {
    input: one(object({ callId: id, emoji: oneOf(...CALL_REACTIONS), count: reactionCount })),
    run: sendCallReaction,
  },

  Subscribe: {
    access: "pending",
    input: ([pts, limit]) => [nullable(text)(pts), positive(limit)],
    run(caller, pts, limit) {
      // Set before the page is read, so the connection stays subscribed even if readPage throws.
      caller.connection.subscribed = true;
      return readPage(caller, pts ?? undefined, limit);
    },
  },
  Ack: {
    access: "pending",
    input: one(text),
    run({ session }, pts) {
      session.acknowledgedPts = pts;
    },
  },
  Ping: {
    access: "pending",
    input: none,
    run({ backend, account, session }) {
      session.lastSeenAt = backend.now();
      account.lastOnlineAt = session.lastSeenAt;
    },
  },
};

/**
 * Object.hasOwn keeps out inherited names such as "toString", which the in operator would accept
 * and which have no handler here.
 */
export const isHubMethod = (name: string): name is Name => Object.hasOwn(hubMethods, name);

/**
 * The name must have passed isHubMethod first, as it does in answerInvocation.
 */
export function invokeHubMethod<N extends Name>(caller: HubCaller, name: N, args: unknown[]): unknown {
  const method: HubMethod<N> = hubMethods[name];
  // Checked before the arguments, so a device that still waits gets this refusal whatever it has
  // sent.
  if (method.access !== "pending") requireAdmitted(caller);
  return method.run(caller, ...method.input(args));
}
