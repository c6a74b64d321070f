/*
 * Finds a push token for this phone and the provider it belongs to. resolvePushRegistration picks
 * a provider from the host's services and the manufacturer, probes it, and tries the other one if
 * the phone has both and the first gave nothing. The attempts add their reasons to one shared
 * list, which becomes the diagnostics. deletePushTokens drops the tokens of both providers without
 * waiting for the outcome.
 */
import { bestEffort } from "../../foundation/async/bestEffort";
import { manufacturer, os } from "../../platform/device";
import { Messaging } from "../../platform/push";
import { deleteHmsToken, getAvailablePushService, type PushService, probeHmsToken } from "./hms";
import { failureReason, type TokenAttempt } from "./tokenAttempt";

export type PushProvider = "Fcm" | "Hms";

export interface PushResolution {
  /**
   * The provider that gave the token; without a token, the one chosen first, even if the other was
   * tried last.
   */
  provider: PushProvider;
  pushToken: string | null;
  /** What was tried and how it ended. */
  diagnostics: string;
}

async function probeFcmToken(): Promise<TokenAttempt> {
  try {
    const token = await Messaging.getToken();
    return token ? { token, reason: "ok" } : { token: null, reason: "пустой-токен" };
  } catch (error) {
    // A failure becomes a reason instead of an exception, so the other provider can still be
    // tried.
    return { token: null, reason: failureReason(error) };
  }
}

async function hostPushService(): Promise<PushService> {
  if (os === "ios") return "FCM";
  const host = await getAvailablePushService();
  console.log(`[call] push-сервис хоста: ${host}`);
  if (host === "NONE") console.warn("[call] ни GMS, ни HMS не доступны на хосте — фоновых push не будет");
  return host;
}

/**
 * BOTH with "HONOR" gives Hms, BOTH with "Samsung" gives Fcm, and NONE gives Fcm as well.
 */
export function choosePushProvider(host: PushService, vendor: string): PushProvider {
  return host === "HMS" || (host === "BOTH" && /huawei|honor/i.test(vendor)) ? "Hms" : "Fcm";
}

export async function resolvePushRegistration(): Promise<PushResolution> {
  const host = await hostPushService();
  const vendor = await manufacturer().catch(() => "unknown");
  const chosen = choosePushProvider(host, vendor);
  const parts = [`host=${host}`, `vendor=${vendor}`, `выбран=${chosen}`];

  const attempt = async (provider: PushProvider): Promise<PushResolution> => {
    const { token, reason } = await (provider === "Hms" ? probeHmsToken() : probeFcmToken());
    // After a second attempt the line holds both reasons, the failed one first.
    parts.push(`${provider}=${reason}`);
    return { provider: token ? provider : chosen, pushToken: token, diagnostics: parts.join(" ") };
  };

  const first = await attempt(chosen);
  if (first.pushToken || host !== "BOTH") return first;
  const other = chosen === "Hms" ? "Fcm" : "Hms";
  console.warn(`[call] ${chosen} токена не дал — пробую ${other}`);
  return attempt(other);
}

export function deletePushTokens(): void {
  bestEffort(Messaging.deleteToken(), "clearAuth: deleteToken failed");
  bestEffort(deleteHmsToken(), "clearAuth: deleteHmsToken failed");
}
