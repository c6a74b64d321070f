/*
 * Turns an untrusted raw value into a complete configuration. `mergeAppConfig` passes each field
 * through a small checker that returns either the sent value or a default, and hands nested
 * sections to merge functions of their own. Results are built field by field, so unknown members
 * are dropped. The defaults come from the same merge applied to nothing, which keeps each default
 * value in one place.
 */
import { isRecord, type JsonRecord } from "../../foundation/json";
import { os } from "../../platform/device";
import { DRAWABLE_STYLES } from "../../wire/constants";
import { RING_TIMEOUT_S } from "../../wire/phone";
import type { IsoTime } from "../../wire/records";

export interface AppFeatures {
  appleSignIn: boolean;
  googleSignIn: boolean;
  yandexSignIn: boolean;
  vkSignIn: boolean;
  signUp: boolean;
  phoneVerificationMethods: readonly string[];
  location: boolean;
  moodPhotos: boolean;
}

export interface StreakPause {
  from: IsoTime;
  to?: IsoTime | null;
}

export interface StreaksConfig {
  enabled: boolean;
  visibleFrom: number;
  restoreWindowHours: number;
  pauses: readonly StreakPause[];
}

/** A build of 0 sets no limit. */
export interface UpdateConfig {
  minBuild: number;
  recommendedBuild: number;
  storeUrl: string;
}

export interface AppConfig {
  callRingTimeoutSec: number;
  otpTtlSec: number;
  otpResendCooldownSec: number;
  avatarMaxBytes: number;
  contactsSyncBatchSize: number;
  moodMaxHours: number;
  features: AppFeatures;
  mapProvider: string;
  mapStyleUrl: string;
  mapStyleDarkUrl: string;
  photoEditFontsUrl: string;
  webPushPublicKey: string | null;
  jitsiXmpp: { domain: string; muc: string };
  shareUrl: string;
  streakStyles: readonly string[];
  streaks: StreaksConfig;
  /**
   * Null if no update section was sent. For the update decision that equals a section whose limits
   * are both 0.
   */
  update: UpdateConfig | null;
}

const XMPP_DOMAIN = "meet.zuna.local";
const SHARE_ORIGIN = "https://zuna.local";

/**
 * Anything but a record becomes an empty one, so that every member read from it is undefined and
 * takes its default.
 */
const section = (value: unknown): JsonRecord => (isRecord(value) ? value : {});
/**
 * A sent `false` is kept; only a value that is not a boolean gives way to the fallback.
 */
const flag = (value: unknown, fallback: boolean) => (typeof value === "boolean" ? value : fallback);
/**
 * Callers that have a default add `||`, so an empty text from the server gives way to it just as a
 * wrong type does.
 */
const text = (value: unknown) => (typeof value === "string" ? value : "");
/**
 * Zero, negative numbers, NaN, infinity and numbers sent as text all give the fallback. Fractions
 * pass.
 */
const positive = (value: unknown, fallback: number) =>
  typeof value === "number" && Number.isFinite(value) && value > 0 ? value : fallback;

/**
 * Members that are not text are dropped one by one, and an empty array stays empty. The fallback
 * is used only if the value is no array at all.
 */
export function textList(value: unknown, fallback: readonly string[]): readonly string[] {
  return Array.isArray(value) ? value.filter((member) => typeof member === "string") : fallback;
}

/**
 * `?? ""` lets a missing or null `to` pass as text, while a `to` of 1 fails. The texts are not
 * parsed as times here.
 */
function isPause(value: unknown): value is StreakPause {
  return isRecord(value) && typeof value.from === "string" && typeof (value.to ?? "") === "string";
}

function mergeFeatures(raw: unknown): AppFeatures {
  const sent = section(raw);
  // These defaults also decide what is offered before a configuration has arrived. Apple sign-in
  // is then on only under iOS.
  return {
    appleSignIn: flag(sent.appleSignIn, os === "ios"),
    googleSignIn: flag(sent.googleSignIn, true),
    yandexSignIn: flag(sent.yandexSignIn, true),
    vkSignIn: flag(sent.vkSignIn, true),
    signUp: flag(sent.signUp, true),
    phoneVerificationMethods: textList(sent.phoneVerificationMethods, ["incomingCall", "sms"]),
    location: flag(sent.location, false),
    moodPhotos: flag(sent.moodPhotos, false),
  };
}

/**
 * A `visibleFrom` of 0 is not positive and so becomes 3; hiding streaks altogether takes `enabled:
 * false`.
 */
export function mergeStreaks(raw: unknown): StreaksConfig {
  const sent = section(raw);
  return {
    enabled: flag(sent.enabled, true),
    visibleFrom: positive(sent.visibleFrom, 3),
    restoreWindowHours: positive(sent.restoreWindowHours, 48),
    pauses: Array.isArray(sent.pauses) ? sent.pauses.filter(isPause) : [],
  };
}

/**
 * The fallback of 0 means that an unusable limit blocks nobody: a `minBuild` of -1 becomes 0,
 * which no build is below.
 */
export function mergeUpdate(sent: unknown): UpdateConfig | null {
  if (!isRecord(sent)) return null;
  return {
    minBuild: positive(sent.minBuild, 0),
    recommendedBuild: positive(sent.recommendedBuild, 0),
    storeUrl: text(sent.storeUrl),
  };
}

/**
 * Each field is checked on its own, so that readers get a whole, well-typed configuration whatever the server
 * sent.
 */
export function mergeAppConfig(raw: unknown): AppConfig {
  const sent = section(raw);
  const xmpp = section(sent.jitsiXmpp);
  // `webPushPublicKey` turns an empty text into null, so that readers meet a single form of "no
  // key". The avatar limit falls back to 2 * 1024 * 1024 = 2097152 bytes.
  return {
    callRingTimeoutSec: positive(sent.callRingTimeoutSec, RING_TIMEOUT_S),
    otpTtlSec: positive(sent.otpTtlSec, 900),
    otpResendCooldownSec: positive(sent.otpResendCooldownSec, 60),
    avatarMaxBytes: positive(sent.avatarMaxBytes, 2 * 1024 * 1024),
    contactsSyncBatchSize: positive(sent.contactsSyncBatchSize, 3000),
    moodMaxHours: positive(sent.moodMaxHours, 48),
    features: mergeFeatures(sent.features),
    mapProvider: text(sent.mapProvider) || "maplibre",
    mapStyleUrl: text(sent.mapStyleUrl),
    mapStyleDarkUrl: text(sent.mapStyleDarkUrl),
    photoEditFontsUrl: text(sent.photoEditFontsUrl),
    webPushPublicKey: text(sent.webPushPublicKey) || null,
    jitsiXmpp: { domain: text(xmpp.domain) || XMPP_DOMAIN, muc: text(xmpp.muc) || `muc.${XMPP_DOMAIN}` },
    shareUrl: text(sent.shareUrl) || SHARE_ORIGIN,
    streakStyles: textList(sent.streakStyles, DRAWABLE_STYLES),
    streaks: mergeStreaks(sent.streaks),
    update: mergeUpdate(sent.update),
  };
}

/**
 * Built once when the module loads and shared by its readers, so it must not be mutated.
 */
export const DEFAULT_APP_CONFIG = mergeAppConfig(undefined);
