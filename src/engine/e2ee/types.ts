import type { FrankedEnvelope } from "../../content/franking/franking";
import type { OpenedFranking } from "../../content/franking/record";
import type { E2eeStatus, ListedDevice } from "../../wire/e2ee";
import type { DevicePayload, TransportEnvelope } from "../../wire/hub";

export type E2eeDevice = ListedDevice;

/** `encryptedPayload` is an `OlmPayload` as JSON; `identityKey` is the key that it was made for. */
export type DeviceCiphertext = DevicePayload;

export type OlmEnvelope = Pick<TransportEnvelope, "id" | "senderId" | "senderDeviceId" | "encryptedPayload">;

export interface EncryptOptions {
  /** Users whose device lists are fetched anew first. */
  refresh?: readonly string[];
}

export interface GroupEncryptOptions extends EncryptOptions {
  /** Addresses of devices that get the room key again. */
  reshare?: readonly string[];
}

export interface GroupEncryptResult {
  /** A `MegolmPayload` as JSON. */
  payload: string;
  sessionId: string;
  messageIndex: number;
  /** These are for the devices that lack the key. Deliver them first, then call `markRoomKeysShared`. */
  roomKeys: DeviceCiphertext[];
}

export interface GroupPlaintext {
  plaintext: string;
  messageIndex: number;
}

export interface RoomKey {
  sessionId: string;
  sessionKey: string;
  /** The key is an export of somebody's inbound session, not the sender's own signed key. */
  exported?: boolean;
  /** The device that started the session has sent this key itself. A signed key proves that without this flag. */
  fromOwner?: boolean;
}

export interface RoomKeyExport {
  sessionId: string;
  sessionKey: string;
  fromIndex: number;
}

/**
 * The only owner of the active account's end-to-end keys. Whatever touches them runs alone, in the order
 * of the calls; franking, the status and device lists run beside that.
 */
export interface E2ee {
  frankEnvelope(envelope: string, secret?: string): Promise<FrankedEnvelope>;
  openFranking(plaintext: string, commitment: string | null | undefined): Promise<OpenedFranking | null>;

  hasLocalAccount(): Promise<boolean>;
  fetchStatus(): Promise<E2eeStatus>;
  /** Publishes a new identity, every time, and drops all sessions of the old one. */
  activateThisDevice(): Promise<void>;
  /** True when the server knew keys that this device lacks, so that it was activated anew. */
  repairMissingLocalKeys(status: E2eeStatus): Promise<boolean>;
  topUpOneTimeKeysIfNeeded(status: E2eeStatus): Promise<void>;

  /**
   * Encrypts for the users' devices and for our other ones. Fails with E2EE_PEER_NOT_ENABLED when no peer has
   * a device.
   */
  encryptForUsers(
    userIds: readonly string[],
    plaintext: string,
    options?: EncryptOptions,
  ): Promise<DeviceCiphertext[]>;
  encryptTo(userId: string, plaintext: string, options?: EncryptOptions): Promise<DeviceCiphertext[]>;
  /** Null when the server does not list the device or hands out no keys for it. */
  encryptForDevice(
    userId: string,
    deviceId: string,
    plaintext: string,
    inNewSession?: boolean,
  ): Promise<DeviceCiphertext | null>;
  deviceOfIdentity(userId: string, identityKey: string): Promise<string | null>;
  /** Call this for envelopes whose acknowledgement the server has accepted. */
  clearDecryptJournalEntries(envelopeIds: readonly string[]): Promise<void>;
  /** A ciphertext decrypts only once. With its envelope's id the answer is kept until that id is cleared. */
  decryptFrom(
    senderId: string,
    senderDeviceId: string,
    payload: string,
    envelopeId?: string,
  ): Promise<string>;
  /**
   * Decrypts into the journal with one write for all, so that `decryptFrom` has its answers ready. It ends
   * before the first envelope that fails, and leaves it to `decryptFrom` to say why.
   */
  decryptAhead(envelopes: readonly OlmEnvelope[]): Promise<void>;
  /**
   * Drops the sessions with the user's removed and re-keyed devices; true when there was one. `announce` comes first, so
   * a repeat after a failure calls it again.
   */
  resetDevicesOf(userId: string, announce?: () => Promise<unknown>): Promise<boolean>;
  /** How many devices are cached. Never asks the server. */
  knownDevicesOf(userId: string): Promise<number>;

  encryptGroupMessage(
    conversationId: string,
    memberIds: readonly string[],
    plaintext: string,
    options?: GroupEncryptOptions,
  ): Promise<GroupEncryptResult>;
  exportCurrentGroupKey(conversationId: string): Promise<RoomKey>;
  markRoomKeysShared(conversationId: string, sessionId: string, addresses: readonly string[]): Promise<void>;
  /** The next message starts a new session; earlier ones stay readable. */
  resetGroupSession(conversationId: string): Promise<void>;
  handleRoomKey(conversationId: string, senderKey: string, roomKey: RoomKey): Promise<void>;
  /**
   * Exports the key from `index` on, or from the earliest message that this device can read. Gives null
   * without the session.
   */
  exportGroupKeyAt(
    conversationId: string,
    senderKey: string,
    sessionId: string,
    index: number,
  ): Promise<RoomKeyExport | null>;
  /** Fails with WRONG_SENDER when the key is known as another user's. */
  checkKeyOwner(identityKey: string, userId: string): Promise<void>;
  decryptGroupFrom(
    conversationId: string,
    senderKey: string,
    sessionId: string,
    body: string,
  ): Promise<string>;
  /** Unlike a direct message, a group message decrypts any number of times: the caller sorts out repeats. */
  decryptGroupWithIndex(
    conversationId: string,
    senderKey: string,
    sessionId: string,
    body: string,
  ): Promise<GroupPlaintext>;

  /**
   * For a device that has been gone from the account: the others may have dropped their sessions with it. It writes to
   * them in new ones, and the old ones only open what is still on its way. The account need not be the active one.
   */
  retireSessions(accountId: string): Promise<void>;
  /** The account need not be the active one. */
  wipeLocal(accountId: string): Promise<void>;

  devicesOf(userId: string, options?: { force?: boolean }): Promise<E2eeDevice[]>;
  cachedDevicesOf(userId: string): Promise<E2eeDevice[] | null>;
  resetDeviceDirectory(): void;
  resetProcessCaches(): void;
}
