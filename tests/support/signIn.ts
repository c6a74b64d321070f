import { expect } from "vitest";
import type { TestBackend } from "./backend";
import type { Phone } from "./phone";

export const PASSWORD = "correct horse";

type SignInScreens = Pick<
  Phone,
  "authApi" | "getOrCreateDeviceId" | "applyAuthorization" | "applyExternalResponse"
>;

/** Opens an account with the mailed code, as the sign-up screens do, and gives its id. */
export async function signUp(phone: SignInScreens, backend: TestBackend, userName: string): Promise<string> {
  const email = `${userName}@zuna.test`;
  const { authHash } = (await phone.authApi.sendCode(email)).data;
  const { data } = await phone.authApi.signUp({
    authHash,
    code: await backend.latestCode(email),
    displayName: userName,
    userName,
    password: PASSWORD,
    deviceId: await phone.getOrCreateDeviceId(),
    acceptTerms: true,
    acceptPersonalData: true,
  });
  await phone.applyAuthorization(data);
  return data.user.user.id;
}

/** Signs in to an account that `signUp` has opened. */
export async function signIn(phone: SignInScreens, userName: string): Promise<void> {
  const deviceId = await phone.getOrCreateDeviceId();
  const { data } = await phone.authApi.signIn({ login: userName, password: PASSWORD, deviceId });
  await phone.applyExternalResponse(data, {
    navigate: (...[route]) => expect.unreachable(`led to ${route}`),
  });
}
