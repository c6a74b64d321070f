import { getStatus } from "../../foundation/errors/apiError";
import type { InputOf } from "../../wire/api";
import type { Authorization } from "../../wire/auth";
import { authApi } from "./authApi";

/**
 * Opens the account. Without an answer it may be open all the same, and another try would only be told that the name is
 * taken. The password then lets its owner in.
 */
export async function signUp(email: string, account: InputOf<"auth.signUp">): Promise<Authorization> {
  try {
    return (await authApi.signUp(account)).data;
  } catch (error) {
    if (getStatus(error) !== undefined) throw error;
    const { password, deviceId } = account;
    const entry = await authApi.signIn({ login: email, password, deviceId }).catch(() => undefined);
    if (entry?.data.type !== "auth.authorization") throw error;
    return entry.data;
  }
}
