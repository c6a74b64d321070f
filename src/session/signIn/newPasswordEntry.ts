import { getStatus } from "../../foundation/errors/apiError";
import type { InputOf } from "../../wire/api";
import type { Authorization } from "../../wire/auth";
import { authApi } from "./authApi";

// A sign-up and a recovery each set a password and sign in. Without an answer that may have been done all the same, and
// another try would only be told that the name is taken or the code used up. The new password then lets its owner in.

export function signUp(email: string, account: InputOf<"auth.signUp">): Promise<Authorization> {
  const { password, deviceId } = account;
  return enterWithNewPassword(authApi.signUp(account), { login: email, password, deviceId });
}

export function recoverPassword(
  email: string,
  recovery: InputOf<"auth.recoverPassword">,
): Promise<Authorization> {
  const { newPassword: password, deviceId } = recovery;
  return enterWithNewPassword(authApi.recoverPassword(recovery), { login: email, password, deviceId });
}

async function enterWithNewPassword(
  request: Promise<{ data: Authorization }>,
  credentials: InputOf<"auth.signIn">,
): Promise<Authorization> {
  try {
    return (await request).data;
  } catch (error) {
    if (getStatus(error) !== undefined) throw error;
    const entry = await authApi.signIn(credentials).catch(() => undefined);
    if (entry?.data.type !== "auth.authorization") throw error;
    return entry.data;
  }
}
