import type { InputOf } from "../../wire/api";
import { apiTransport } from "../transport/apiTransport";

const { get, post } = apiTransport;

export const googleWebAuthApi = {
  start: (deviceId: string) => post("/api/auth.exportLoginToken", { deviceId }),
  result: (state: string) => get("/api/auth.getLoginTokenStatus", { params: { state } }),
  exchange: (body: InputOf<"auth.importLoginToken">) => post("/api/auth.importLoginToken", body),
};

export const vkAuthApi = {
  start: (platform: "ios" | "android", deviceId: string) =>
    post("/api/auth.startVkAuthorization", { platform, deviceId }),
  exchange: (body: InputOf<"auth.importVkAuthorization">) => post("/api/auth.importVkAuthorization", body),
};
