export const API_PREFIX = "/api/";
export const APP_HUB_PATH = "/hub/app";
export const PUSH_PATH = "/push";

/** Every answer carries this header. Its number rises when the app configuration or any limits change. */
export const CONFIG_VERSION_HEADER = "x-config-version";
/** The calls that sign a phone in carry its hardware id in this header. */
export const HARDWARE_HEADER = "X-App-Hardware";

/** A device stays signed in for so long while it is off, and then gets all that was sent to it meanwhile. */
export const SIGN_IN_LIFE_MS = 90 * 24 * 60 * 60 * 1000;

/** A session proof signs this, followed by its time in decimal. */
export const SESSION_PROOF_PREFIX = "zuna-session-v1:";
export const FRANKING_LABEL = "zuna-franking-2:";

export const USER_NAME_PATTERN = /^[A-Za-z0-9_]{5,32}$/;
/** In UTF-16 units. */
export const PASSWORD_MIN_LENGTH = 8;
/** In UTF-8. */
export const PASSWORD_MAX_BYTES = 72;
/** Digits of a mailed code, unless the server's answer says otherwise. */
export const EMAIL_CODE_LENGTH = 6;
export const GROUP_TITLE_MAX_LENGTH = 128;
/** Of a message's id and of its sender's, where somebody refers to the message. */
export const REFERENCE_MAX_LENGTH = 128;
/** The messages that one member may have pinned for all in a chat. */
export const MAX_PINS_OF_MEMBER = 300;

export const MAX_HUB_MESSAGE_BYTES = 2097152;
/** This limits one `encryptedPayload`, in UTF-16 units. */
export const MAX_ENCRYPTED_PAYLOAD_LENGTH = 36864;
export const MAX_IDS_PER_ACK = 500;
export const MAX_DEVICES_PER_CLAIM = 50;
export const MAX_USERS_PER_LOOKUP = 200;
export const UPDATES_PAGE_SIZE = 100;

/** The app can draw these, and they are on offer unless the configuration names others. */
export const DRAWABLE_STYLES = [
  "ring",
  "fire",
  "sprout",
  "crystal",
  "battery",
  "orbit",
  "signal",
  "pet_cat_m",
  "pet_bunny_m",
  "pet_bear_m",
  "pet_wolf_m",
  "pet_cat_f",
  "pet_bunny_f",
  "pet_fox_f",
] as const;
