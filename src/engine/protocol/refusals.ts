/*
 * Tells from a caught error why the chat was refused something. The yes-or-no checks compare one
 * code each: a deleted chat has a code declared here, the other refusals are members of
 * ApiErrorCode. A stale device list also carries details, whose shape is checked at runtime before
 * they become a StaleDeviceList.
 */
import { isList } from "../../content/envelope/members";
import { ApiErrorCode, errorCodeOf, errorDetailsOf } from "../../foundation/errors/errorBody";
import { nativeCodeOf } from "../../foundation/errors/errorMessage";
import { t } from "../../foundation/i18n/translate";
import { isRecord } from "../../foundation/json";
import { toText } from "../../foundation/toText";
import { deviceAddress } from "../e2ee/deviceAddress";

export interface StaleDeviceList {
  userIds: string[];
  /** Device addresses. */
  devices: string[];
}

const CHAT_DELETED = "CHAT_DELETED";

/** A send found the conversation deleted on the server; this device has removed it too. */
export class ChatDeletedError extends Error {
  override readonly name = "ChatDeletedError";
  readonly code = CHAT_DELETED;

  constructor() {
    super(t("chats.deletedRemotely"));
  }
}

/**
 * Goes by the code and not by instanceof, so this check and the class must keep sharing one
 * constant.
 */
export function isChatDeleted(error: unknown): boolean {
  return nativeCodeOf(error) === CHAT_DELETED;
}

/** Comes from the hub, or from the encryption itself when the peer has no device at all. */
export function isPeerNotEnabled(error: unknown): boolean {
  return errorCodeOf(error) === ApiErrorCode.E2eePeerNotEnabled;
}

export function isDeviceListStale(error: unknown): boolean {
  return errorCodeOf(error) === ApiErrorCode.E2eeDeviceListStale;
}

export function isContactSevered(error: unknown): boolean {
  return errorCodeOf(error) === ApiErrorCode.ContactNotFound;
}

export function isRestricted(error: unknown): boolean {
  return errorCodeOf(error) === ApiErrorCode.CalmDownActive;
}

export function isChatNotFound(error: unknown): boolean {
  return errorCodeOf(error) === ApiErrorCode.ChatNotFound;
}

/**
 * Undefined means some other error. A stale list without usable details still gives an object,
 * with empty lists in it.
 */
export function deviceListStaleOf(error: unknown): StaleDeviceList | undefined {
  if (!isDeviceListStale(error)) return undefined;
  const { userIds, devices } = errorDetailsOf(error) ?? {};
  return {
    userIds: isList(userIds) ? userIds.map(toText) : [],
    devices: isList(devices) ? devices.flatMap(addressOf) : [],
  };
}

/**
 * Returns a list of one or none, so that flatMap drops a malformed entry and keeps its neighbours:
 * {userId: "u"} without a deviceId adds nothing.
 */
function addressOf(device: unknown): string[] {
  if (!isRecord(device)) return [];
  const { userId, deviceId } = device;
  return typeof userId === "string" && typeof deviceId === "string" ? [deviceAddress(userId, deviceId)] : [];
}
