/*
 * Takes encrypted messages and room keys from a device and puts them into the queues of the
 * devices that are to read them. A message is first checked against the chat and its listed
 * devices, then stamped, queued and pushed, and last remembered, so that a repeat gets the same
 * answer. Room keys take their own path, which also notes on each receiving device which group
 * session it holds. Group messages are checked against those notes, so the keys have to be sent
 * before the first message of a session.
 */
import type {
  DevicePayload,
  SendMessageRequest,
  SendMessageResult,
  SendRoomKeysRequest,
  TransportEnvelope,
} from "../../src/wire/hub";
import { requireNoCalmDown } from "../accounts/accounts";
import type { Caller } from "../backend";
import {
  isReadOnly,
  type Membership,
  memberAccounts,
  membershipOf,
  nextStamp,
  peerIdOf,
  presentStamp,
  reveal,
} from "../chats/conversations";
import { requireOpen } from "../chats/groups";
import { countTry, newsCountOf } from "../core/flood";
import { refuse } from "../core/refusal";
import { frankingTag } from "../moderation/franking";
import { pushToDevice } from "../push/pushes";
import { addressOf, findDevice, liveSession } from "../sessions/devices";
import type { Device } from "../state/account";
import type { Conversation } from "../state/conversation";
import { countMessage } from "../streaks/counting";
import { newEnvelopeId } from "./envelopeId";
import { isListed, type KeyedDevice, listedDevices, mayShareKeys } from "./keys";
import { enqueue, enqueueKey } from "./queue";
import { answerToRepeat, rememberSend } from "./repeats";

/** One ciphertext and the devices that can open it. */
interface Copy {
  /**
   * In a group one ciphertext serves all the devices; in a direct chat each device has a copy to
   * itself.
   */
  encryptedPayload: string;
  devices: KeyedDevice[];
}

/**
 * A direct chat takes one ciphertext per device, a group a single one for all. Any other pairing
 * of chat and envelope kind is refused.
 */
const KIND_BY_CONVERSATION = { direct: "olm_message", group: "megolm_message" } as const;

/** Every member reads the ids of the others' sessions, and could pass off a device as a holder of their keys. */
const heldSessionKey = ({ account }: Caller, conversation: Conversation, megolmSessionId: string) =>
  `${conversation.id} ${account.id} ${megolmSessionId}`;

/**
 * The identity key is compared as well as the ids, so a payload made for keys that the device has
 * since replaced does not match.
 */
const isEncryptedTo = (device: KeyedDevice, { userId, deviceId, identityKey }: DevicePayload) =>
  userId === device.userId && deviceId === device.id && identityKey === device.published.keys.identityKey;

function originOf({ account, device }: Caller, { id, type }: Conversation) {
  return { conversationId: id, conversationType: type, senderId: account.id, senderDeviceId: device.id };
}

/** Every listed device of every member, but the one that sends. The client acts on the order of the refusals. */
function recipientsOf(
  caller: Caller,
  conversation: Conversation,
  request: SendMessageRequest,
): KeyedDevice[] {
  const { backend, account, device } = caller;
  // These checks run before any device is looked at, so a closed chat is reported as such and not
  // as a stale device list. Service messages skip the calm-down check alone.
  requireOpen(conversation);
  if (!request.service) requireNoCalmDown(caller, "messageSend");
  if (request.envelopeKind !== KIND_BY_CONVERSATION[conversation.type]) refuse("CHAT_ENVELOPE_KIND_INVALID");
  if (isReadOnly(conversation, account)) refuse("CONTACT_NOT_FOUND");

  const devices = memberAccounts(backend, conversation).flatMap(listedDevices);
  // The sender's own other devices are recipients too, so a list that isn't empty does not yet
  // mean that the peer can read anything.
  const reachesOthers = devices.some(({ userId }) => userId !== account.id);
  if (conversation.type === "direct" && !reachesOthers) refuse("E2EE_PEER_NOT_ENABLED");
  return devices.filter((recipient) => recipient !== device);
}

/** These devices cannot be given the group's key now, and ask for it after their next sign-in. */
const signedOutDevices = ({ backend }: Caller, conversation: Conversation): Device[] =>
  memberAccounts(backend, conversation).flatMap(({ devices }) =>
    [...devices.values()].filter((device) => device.published && !liveSession(device)),
  );

function requireNoneLeftOut(leftOut: KeyedDevice[]): void {
  if (leftOut.length === 0) return;
  // Two stale phones of one user give one user id and two device addresses.
  const userIds = [...new Set(leftOut.map(({ userId }) => userId))];
  refuse("E2EE_DEVICE_LIST_STALE", { userIds, devices: leftOut.map(addressOf) });
}

/** A message goes out only when every recipient can open it. */
function copiesFor(caller: Caller, conversation: Conversation, request: SendMessageRequest): Copy[] {
  const devices = recipientsOf(caller, conversation, request);
  if (request.envelopeKind === "megolm_message") {
    const session = heldSessionKey(caller, conversation, request.megolmSessionId);
    // One device without the session stops the message for the whole group. The refusal names the
    // devices, so that the client can send them the key and try again.
    requireNoneLeftOut(devices.filter(({ published }) => !published.heldSessions.has(session)));
    return [{ encryptedPayload: request.encryptedPayload, devices }];
  }
  const payloadFor = (device: KeyedDevice) =>
    request.payloads.find((payload) => isEncryptedTo(device, payload));
  // With three recipients and payloads for two of them, the third is named and nothing goes out.
  // Payloads that match no recipient are simply ignored, since the search starts from the devices.
  requireNoneLeftOut(devices.filter((device) => !payloadFor(device)));
  return devices.flatMap((device) => {
    // A payload is certain to be found after the check above; the empty list only satisfies the
    // type.
    const payload = payloadFor(device);
    return payload ? { encryptedPayload: payload.encryptedPayload, devices: [device] } : [];
  });
}

function frankingOf(
  { backend, account }: Caller,
  { conversationId, frankingCommitment }: SendMessageRequest,
) {
  // Without a commitment the envelope gets neither of the two fields. The tag covers the chat and
  // the sender along with the commitment.
  if (!frankingCommitment) return {};
  return {
    frankingCommitment,
    frankingTag: frankingTag(backend, frankingCommitment, conversationId, account.id),
  };
}

/**
 * Runs for ordinary messages only. A service message therefore neither changes the chat's last
 * message time nor counts for a streak.
 */
function noteMessage({ backend }: Caller, { conversation, member }: Membership, createdAt: string): void {
  conversation.lastMessageAt = createdAt;
  member.lastWroteAt = createdAt;
  for (const each of conversation.members.values()) reveal(backend, conversation, each);
  countMessage(backend, conversation, member.userId);
}

function pushMessage(
  caller: Caller,
  conversation: Conversation,
  envelope: TransportEnvelope,
  device: KeyedDevice,
) {
  const { backend, account } = caller;
  // These three are taken out because the push carries them in another form: the id as messageId,
  // the time as milliseconds in a string, and service as "1". So 2026-01-01T00:00:00.000Z becomes
  // "1767225600000".
  const { id, createdAt, service, ...fields } = envelope;
  // A mute counts while its end still lies ahead. Once that moment has come the push sounds again,
  // and nobody has to clear the field.
  const muteUntil = conversation.members.get(device.userId)?.muteUntil;
  pushToDevice(backend, device, {
    ...fields,
    type: "chat_message",
    messageId: id,
    senderName: account.displayName,
    senderAvatarId: account.avatarId ?? "",
    createdAt: String(Date.parse(createdAt)),
    service: service && "1",
    silent: muteUntil && Date.parse(muteUntil) > backend.now() ? "1" : undefined,
  });
}

export function sendMessage(caller: Caller, request: SendMessageRequest): SendMessageResult {
  const { backend, account, device, session } = caller;
  const { service, pushTo } = request;
  // Whatever would be refused by now, this message has gone out.
  const earlier = answerToRepeat(device, request);
  // This comes before the membership check and the count, so a repeat costs no try and succeeds
  // even if the chat has been closed since.
  if (earlier) return earlier;

  const membership = membershipOf(caller, request.conversationId);
  const { conversation } = membership;
  const copies = copiesFor(caller, conversation, request);
  // The try is counted once the message has passed its checks and before anything is changed. A
  // message refused for stale devices costs nothing, and one that is over the limit leaves no
  // trace.
  countTry(backend, service ? "change" : "message", newsCountOf(account, session));

  const id = newEnvelopeId(backend.now());
  const createdAt = nextStamp(backend, conversation);
  if (!service) noteMessage(caller, membership, createdAt);

  // All copies share this id and time, so an acknowledgement or a push means the same message on
  // whichever device it arrives.
  const head = { id, ...originOf(caller, conversation), createdAt, service, ...frankingOf(caller, request) };
  // Without pushTo everybody but the sender's own account gets a push. An empty list means that
  // nobody does.
  const getsPush = ({ userId }: KeyedDevice) => userId !== account.id && (pushTo?.includes(userId) ?? true);
  for (const { encryptedPayload, devices } of copies) {
    const envelope = { ...head, envelopeKind: request.envelopeKind, encryptedPayload };
    enqueue(backend, envelope, devices);
    // Signed-out devices get the envelope in their queues but no push, and they don't hold the
    // message up as a listed device without the key would.
    if (conversation.type === "group") enqueue(backend, envelope, signedOutDevices(caller, conversation));
    for (const reader of devices.filter(getsPush)) pushMessage(caller, conversation, envelope, reader);
  }
  const answer = { messageId: id, createdAt };
  // Remembered last, so that a send which failed on the way is not answered as if it had gone out.
  rememberSend(device, request, answer);
  return answer;
}

/** What is noted stays for as long as the device's keys. */
function noteHolder({ backend, account, session }: Caller, device: KeyedDevice, groupSession: string): void {
  const { heldSessions } = device.published;
  // A key sent again for a session that is already noted costs no further try. The tries are
  // counted per sender and receiving device.
  if (heldSessions.has(groupSession)) return;
  countTry(backend, "groupSession", `${newsCountOf(account, session)}:${device.userId}:${device.id}`);
  heldSessions.add(groupSession);
}

/**
 * A key for somebody who has left, or for a device's former keys, is dropped; a device that is thereby left without one
 * shows up as stale at the next message.
 */
export function sendRoomKeys(
  caller: Caller,
  { conversationId, keys, megolmSessionId }: SendRoomKeysRequest,
): void {
  const { backend, account } = caller;
  const { conversation } = membershipOf(caller, conversationId);
  // In a group everybody goes on writing to everybody.
  const peerId = peerIdOf(conversation, account.id);
  // In a direct chat, keys that go only to the sender's own devices pass without this check.
  const isForPeer = keys.some(({ userId }) => userId === peerId);
  if (peerId && isForPeer && !mayShareKeys(caller, peerId)) refuse("CONTACT_NOT_FOUND");
  const head = { ...originOf(caller, conversation), createdAt: presentStamp(backend, conversation) };

  for (const key of keys) {
    const device = findDevice(backend, key);
    // Such a key is skipped without a refusal, and the others still go out. It has to be skipped
    // before the session is noted, or the device would count as a holder of a key made for other
    // keys than its own.
    if (!conversation.members.has(key.userId) || !isListed(device) || !isEncryptedTo(device, key)) continue;
    // A key that is left out counts too, or its sender could write to nobody in the group.
    if (megolmSessionId) noteHolder(caller, device, heldSessionKey(caller, conversation, megolmSessionId));
    const { encryptedPayload } = key;
    const envelopeKind = "olm_room_key";
    // Each key has an id of its own, while all keys of the request share one createdAt.
    enqueueKey(
      backend,
      { id: newEnvelopeId(backend.now()), ...head, envelopeKind, encryptedPayload },
      device,
    );
  }
}
