import { singleFlight } from "../../foundation/async/singleFlight";
import { getCredential, setCredential } from "../../platform/credentialStore";
import { apiLevel, brand, isTablet, model, os } from "../../platform/device";
import { uuid } from "../../platform/random";
import { decodeJwtPayload } from "../transport/jwt";
import { readAccessToken } from "../transport/tokenStorage";

const DEVICE_ID_SERVICE = "com.dozezer.deviceid";

/** The id is kept in memory, because every message that is sent needs it. */
let knownId: string | undefined;

async function storeDeviceId(deviceId: string): Promise<string> {
  await setCredential(DEVICE_ID_SERVICE, "deviceId", deviceId);
  knownId = deviceId;
  return deviceId;
}

/** Outlives sign-outs and accounts. Callers that overlap on a fresh installation get the same id. */
export const getOrCreateDeviceId = singleFlight(async () => {
  knownId ||= (await getCredential(DEVICE_ID_SERVICE))?.password;
  return knownId || storeDeviceId(uuid());
});

/** The server accepts only the id to which it issued the session, so that one wins over the stored one. */
export async function resolveSessionDeviceId(): Promise<string> {
  const storedId = await getOrCreateDeviceId();
  const sessionId = decodeJwtPayload((await readAccessToken()) ?? "")?.did;
  if (typeof sessionId !== "string" || !sessionId || sessionId === storedId) return storedId;
  console.warn("[call] deviceId Keychain≠JWT — выравниваю по сессии (иначе upsert push даёт 403)");
  return storeDeviceId(sessionId);
}

export function isTabletDevice(): boolean {
  return isTablet();
}

export function deviceTitleForServer(): string {
  const name = model();
  if (!name || name === "unknown") return `${os} ${apiLevel}`;
  return name.toLowerCase().startsWith(brand().toLowerCase()) ? name : `${brand()} ${name}`;
}
