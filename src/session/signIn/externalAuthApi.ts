/*
 * Wraps the endpoints of the two sign-ins that the server has to start: Google in a browser, and
 * VK. What start returns is needed for the later steps.
 */
import type { InputOf } from "../../wire/api";
import { lastingTransport } from "../transport/apiTransport";

const { get, post } = lastingTransport;

export const googleWebAuthApi = {
  start: (deviceId: string) => post("/api/auth.exportLoginToken", { deviceId }),
  // Asks about the attempt whose state start returned.
  result: (state: string) => get("/api/auth.getLoginTokenStatus", { params: { state } }),
  exchange: (body: InputOf<"auth.importLoginToken">) => post("/api/auth.importLoginToken", body),
};

export const vkAuthApi = {
  start: (platform: "ios" | "android", deviceId: string) =>
    post("/api/auth.startVkAuthorization", { platform, deviceId }),
  exchange: (body: InputOf<"auth.importVkAuthorization">) => post("/api/auth.importVkAuthorization", body),
};
