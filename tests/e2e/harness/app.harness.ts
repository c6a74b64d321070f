/*
 * Starts the whole app as soon as it is imported and gives a test a signed-in account by calling
 * the session code directly. A code is asked for, read back from the test route and used to
 * register, and the answer is then applied to the running app.
 */
import { getOrCreateDeviceId } from "../../../src/session/device/deviceId";
import { authApi } from "../../../src/session/signIn/authApi";
import { applyAuthorization } from "../../../src/session/signIn/authResult";
import { launchApp } from "../../../src/shell/entry";
import { markWelcomePending } from "../../../src/shell/welcome/welcomeFlag";

export { openRoute } from "../../../src/shell/navigation/navigationRef";

launchApp();

/** Opens an account as the sign-up screens do, without them. */
export async function signUp(userName: string): Promise<void> {
  // The address goes into the query below unescaped, so userName must hold no characters such as &
  // or #.
  const email = `${userName}@zuna.test`;
  const { authHash } = (await authApi.sendCode(email)).data;
  const { codes } = await (await fetch(`/test/codes?to=${email}`)).json();
  const { data } = await authApi.signUp({
    authHash,
    code: codes[0].code,
    displayName: userName,
    userName,
    password: "correct horse",
    deviceId: await getOrCreateDeviceId(),
    acceptTerms: true,
    acceptPersonalData: true,
  });
  // Awaited first, so that the flag is set by the time the app learns that it is signed in.
  await markWelcomePending();
  await applyAuthorization(data);
}
