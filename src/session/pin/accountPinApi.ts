/*
 * Binds the account PIN requests to a transport: the state is read with GET, every change or check
 * is a POST, and the transport's answer or failure reaches the caller as it is.
 */
import type { InputOf } from "../../wire/api";
import { type ApiTransport, apiTransport } from "../transport/apiTransport";

/**
 * Takes the transport as a parameter, so the calls are not tied to `apiTransport`.
 */
export function createAccountPinApi({ get, post }: ApiTransport) {
  return {
    get: () => get("/api/account.getPin"),
    set: (body: InputOf<"account.setPin">) => post("/api/account.setPin", body),
    check: (pin: string) => post("/api/account.checkPin", { pin }),
    delete: (body: InputOf<"account.deletePin">) => post("/api/account.deletePin", body),
    requestReset: () => post("/api/account.requestPinReset", {}),
    confirmReset: (authHash: string, code: string) =>
      post("/api/account.confirmPinReset", { authHash, code }),
    cancelReset: () => post("/api/account.cancelPinReset", {}),
  };
}

export const accountPinApi = createAccountPinApi(apiTransport);
