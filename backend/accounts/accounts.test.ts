/*
 * Exercises sign-up, password sign-in, the account PIN and outside identities through wire calls
 * to a backend that the tests can steer. Time passes by `shiftClock` instead of by waiting, mailed
 * codes are read back with `latestCode`, and settings change through `control`. Alice is signed up
 * before each test, and two groups add what they need to that: a complete form for Boris, or a PIN
 * for alice. The small guard values let a few calls reach a limit.
 */
import { beforeEach, describe, expect, it } from "vitest";
import type { InputOf } from "../../src/wire/api";
import {
  apiOf,
  backendPerTest,
  CONSENTS,
  emailOf,
  PASSWORD,
  type Person,
  refusalOf,
  signIn,
  signUp,
  switchIdSeenBy,
} from "../../tests/support/wireClient";
import { DAY_MS, MINUTE_MS, SECOND_MS } from "../core/time";

/**
 * Tests below step over these waits exactly with `shiftClock`, and one loops three times to use up
 * the password tries, so a change here needs a change there.
 */
const backend = backendPerTest({
  guards: { codeResendWaitMs: MINUTE_MS, pinPauseMs: 30 * SECOND_MS, passwordTries: 3 },
});
const call = apiOf(backend);
const deviceId = "phone";
let alice: Person;

beforeEach(async () => {
  alice = await signUp(backend, "alice");
});

/**
 * Pairs the hash of a reply with the newest code mailed to that user. Call it after the code was
 * sent and before another goes to the same address.
 */
async function answerTo({ authHash }: { authHash: string }, userName: string) {
  return { authHash, code: await backend.latestCode(emailOf(userName)) };
}

describe("signing up", () => {
  // Right in each field. `submit` spreads its changes over a copy, so a refused attempt leaves the
  // form as it was for the next one.
  let form: InputOf<"auth.signUp">;
  const submit = (changes: Partial<typeof form> = {}) => call("auth.signUp", { ...form, ...changes });

  beforeEach(async () => {
    const sent = await call("auth.sendCode", { email: " Boris@example.com", purpose: "signUp" });
    const profile = { displayName: "Boris", userName: "boris", password: PASSWORD };
    form = { ...(await answerTo(sent, "boris")), ...profile, ...CONSENTS, deviceId };
  });

  // Each row spoils one field. The 37 Cyrillic letters take 74 bytes in UTF-8 and are refused as
  // too long; `__proto__` must not be found as if it were an issued hash; a wrong code costs one
  // of five tries, hence four left.
  it.each([
    [{ userName: "ALICE" }, { error: "USERNAME_OCCUPIED" }],
    [{ userName: "bo" }, { error: "USERNAME_INVALID" }],
    [{ password: "short" }, { error: "PASSWORD_TOO_SHORT", limit: 8 }],
    [{ password: "я".repeat(37) }, { error: "PASSWORD_TOO_LONG" }],
    [{ acceptTerms: false }, { error: "LEGAL_CONSENT_REQUIRED" }],
    [{ code: "wrong" }, { error: "CODE_INVALID", attemptsLeft: 4 }],
    [{ authHash: "__proto__" }, { error: "AUTH_HASH_INVALID" }],
  ])("refuses %o and leaves the code good", async (changes, refusal) => {
    await expect(submit(changes)).rejects.toMatchObject({ status: 400, ...refusal });
    // The untouched form must still pass: a right code is not spent by a step that fails for
    // another reason.
    await expect(submit()).resolves.toMatchObject({ user: { email: "boris@example.com" } });
  });

  it("makes one account of two requests at once", async () => {
    // Both requests carry the same hash and code but different names, so the name cannot be what
    // stops the second. Either may win, hence the sort.
    const outcomes = await Promise.allSettled([submit(), submit({ userName: "boris2" })]);
    expect(outcomes.map(({ status }) => status).sort()).toEqual(["fulfilled", "rejected"]);
  });

  it("voids a code after five wrong tries, until a new one may be sent", async () => {
    // Five wrong tries bring `attemptsLeft` to 0. After that `checkCode` refuses before it
    // compares, so even the right code fails.
    await Promise.allSettled(Array.from({ length: 5 }, () => submit({ code: "wrong" })));
    await expect(submit()).rejects.toMatchObject({ error: "CODE_ATTEMPTS_EXCEEDED" });
    await expect(call("auth.resendCode", form)).rejects.toMatchObject({
      status: 429,
      retryAfter: expect.any(Number),
    });
    await backend.shiftClock(MINUTE_MS);
    // The hash stays the same, but the code is new and has five fresh tries, so the answer must be
    // read from the mailbox again.
    await call("auth.resendCode", form);
    await submit(await answerTo(form, "boris"));
  });

  it("refuses a late code", async () => {
    // At exactly 15 minutes the code is already late, because `checkCode` compares with `>=`.
    await backend.shiftClock(15 * MINUTE_MS);
    await expect(submit()).rejects.toMatchObject({ error: "CODE_EXPIRED" });
  });

  it("is refused while registration is closed", async () => {
    // The code was sent while registration was still open. Closing it afterwards must stop the
    // account from being made all the same.
    await backend.control("config", { features: { signUp: false } });
    await expect(submit()).rejects.toMatchObject({ status: 403, error: "REGISTRATION_CLOSED" });
  });
});

it("stops the guessing of a password for a while", async () => {
  const guess = () => call("auth.signIn", { login: "alice", password: "wrong", deviceId });
  for (let tries = 0; tries < 3; tries++) {
    await expect(guess()).rejects.toMatchObject({ status: 400, error: "AUTH_CREDENTIALS_INVALID" });
  }
  // The fourth call is refused although its password is right: the three wrong ones have used up
  // the tries.
  await expect(signIn(backend, "alice", deviceId)).rejects.toMatchObject({ status: 429 });
  await backend.shiftClock(15 * MINUTE_MS);
  await signIn(backend, "alice", deviceId);
});

describe("the PIN", () => {
  // Returns a refusal instead of throwing it, so that a test can look at the fields of either
  // outcome.
  const check = (pin: string) => alice.call("account.checkPin", { pin }).catch((refusal) => refusal);
  const startRecovery = async () =>
    answerTo(await call("auth.requestPasswordRecovery", { email: emailOf("alice") }), "alice");

  beforeEach(() => alice.call("account.setPin", { pin: "1234" }));

  it("allows three guesses, however many come at once, and then doubles the pause", async () => {
    // All ten are sent together, so each try has to be counted before its outcome is known; a
    // count taken only after the comparison could let more than three through.
    const outcomes = await Promise.all(Array.from({ length: 10 }, () => check("0000")));
    expect(outcomes.filter(({ error }) => error === "ACCOUNT_PIN_INVALID")).toHaveLength(3);
    // During the pause the right PIN is refused too, so the reply tells a guesser nothing.
    expect(await check("1234")).toMatchObject({ error: "ACCOUNT_PIN_RETRY_LATER" });
    expect(await alice.call("account.getPin")).toHaveProperty("retryAt");

    await backend.shiftClock(30 * SECOND_MS);
    // The awaits in the array run one after the other. With the first pause of 30 seconds over,
    // two wrong guesses cost no wait, and the third starts a pause longer than the first.
    expect([await check("0000"), await check("0000")]).toMatchObject([{ retryAfter: 0 }, { retryAfter: 0 }]);
    expect((await check("0000")).retryAfter).toBeGreaterThan(30);
  });

  it("stays open to the owner's phone while somebody with the password types wrong ones on another", async () => {
    const stranger = await signIn(backend, "alice", "another phone");
    const switchId = await switchIdSeenBy(stranger);
    const guess = () =>
      refusalOf(stranger.call("account.confirmPrimarySwitchPin", { switchId, pin: "0000" }));
    // Three guesses are counted, and the fourth meets the pause.
    const guesses = [await guess(), await guess(), await guess(), await guess()];
    expect(guesses.at(-1)).toBe("ACCOUNT_PIN_RETRY_LATER");
    // The phone of alice has tries of its own. Its right PIN does not lift the pause of the other
    // device either, as the next guess shows.
    expect(await check("1234")).toEqual({});
    expect(await guess()).toBe("ACCOUNT_PIN_RETRY_LATER");
  });

  it("is changed or removed only with a proof", async () => {
    // The first PIN, set in `beforeEach`, needed no proof; replacing it does.
    await expect(alice.call("account.setPin", { pin: "5678" })).rejects.toMatchObject({
      error: "ACCOUNT_PIN_REQUIRED",
    });
    await expect(alice.call("account.deletePin", {})).rejects.toMatchObject({
      error: "ACCOUNT_PIN_REQUIRED",
    });
    await expect(alice.call("account.deletePin", { password: "" })).rejects.toMatchObject({ status: 400 });
    await alice.call("account.setPin", { pin: "5678", currentPin: "1234" });
    expect(await check("5678")).toEqual({});
    await alice.call("account.deletePin", { password: PASSWORD });
    expect(await alice.call("account.getPin")).toEqual({ type: "accountPinNone" });
  });

  it("guards a recovery, whose code is good for one", async () => {
    // Complete but for the PIN, so the first call fails on that alone and leaves the code good for
    // `recover`.
    const recovery = { ...(await startRecovery()), newPassword: "a new password", deviceId };
    await expect(call("auth.recoverPassword", recovery)).rejects.toMatchObject({
      error: "ACCOUNT_PIN_REQUIRED",
    });
    const recover = () => call("auth.recoverPassword", { ...recovery, pin: "1234" });
    await recover();
    // The success has used up the challenge, so its hash is now refused like an unknown one.
    await expect(recover()).rejects.toMatchObject({ error: "AUTH_HASH_INVALID" });
    await expect(signIn(backend, "alice", deviceId)).rejects.toMatchObject({
      error: "AUTH_CREDENTIALS_INVALID",
    });
    await call("auth.signIn", { login: "alice", password: recovery.newPassword, deviceId });
  });

  it("is erased a week after a reset, and a week later for a wrong guess", async () => {
    await call("auth.requestRecoveryPinReset", await startRecovery());
    await check("0000");
    // Each reading starts a new recovery, because a challenge lives for one day only and would not
    // survive the shift.
    const stateAfter = async (days: number) => {
      await backend.shiftClock(days * DAY_MS);
      return (await call("auth.checkRecoveryPassword", await startRecovery())).type;
    };
    // The reset alone would take seven days and the wrong guess adds seven, so on day 13 it is
    // still pending.
    expect([await stateAfter(13), await stateAfter(14)]).toEqual([
      "accountPinResetPending",
      "accountPinNone",
    ]);
  });

  it("is reset only by a code sent to its owner for that purpose", async () => {
    const mallory = await signUp(backend, "mallory");
    await mallory.call("account.setPin", { pin: "0000" });
    const foreign = await answerTo(await mallory.call("account.requestPinReset"), "mallory");
    // Both answers hold a good code, one sent to another user for this purpose and one sent to
    // alice for another purpose. Neither may count here.
    for (const answer of [foreign, await startRecovery()]) {
      await expect(alice.call("account.confirmPinReset", answer)).rejects.toMatchObject({
        error: "AUTH_HASH_INVALID",
      });
    }

    // Even the right code only starts the reset. The PIN stays in place meanwhile, so cancelling
    // leaves it set.
    const own = await answerTo(await alice.call("account.requestPinReset"), "alice");
    expect(await alice.call("account.confirmPinReset", own)).toMatchObject({
      type: "accountPinResetPending",
    });
    await alice.call("account.cancelPinReset");
    expect(await alice.call("account.getPin")).toEqual({ type: "accountPinSet" });
  });
});

describe("an outside identity", () => {
  // The credential decides which case is met: a plain name leads to a sign-up, the address of
  // alice to a code.
  const arrive = (credential: string) =>
    call("auth.importExternalAuthorization", { provider: "yandex", credential, deviceId });

  it("signs up under a free name, and is known from then on", async () => {
    // The name is already taken by alice, so the sign-up below succeeds only if another one is
    // suggested.
    const first = await arrive("Alice");
    // Narrows the union for TypeScript, and fails the test with the type that came instead.
    if (first.type !== "auth.authorizationSignUpRequired") throw new Error(first.type);
    const { authHash, suggestedUserName: userName } = first;
    const { user } = await call("auth.signUpExternal", { authHash, userName, deviceId, ...CONSENTS });
    expect(await arrive("Alice")).toMatchObject({ type: "auth.authorization", user });
  });

  it("joins the account of its e-mail address only with a code", async () => {
    const first = await arrive(emailOf("alice"));
    if (first.type !== "auth.authorizationCodeRequired") throw new Error(first.type);
    // Confirming the code links the identity, so the same credential then leads straight to alice.
    await call("auth.confirmExternalEmail", { ...(await answerTo(first, "alice")), deviceId });
    expect(await arrive(emailOf("alice"))).toMatchObject({ user: { user: { id: alice.userId } } });
  });

  it("comes back from the browser once, and only with the verifier", async () => {
    const { state, authUrl, verifier } = await call("auth.exportLoginToken", { deviceId });
    expect(await call("auth.getLoginTokenStatus", { state })).toEqual({ status: "waiting" });
    // The profile travels only in the referer of this first visit, and must come back in the
    // address to which the form sends the browser.
    await fetch(authUrl, { headers: { referer: `${backend.origin}/?profile=second` } });
    // Without `manual`, fetch would follow the redirect, and its `location` could not be read.
    const { headers } = await fetch(authUrl, { method: "POST", body: "account=carol", redirect: "manual" });
    const back = new URL(headers.get("location")!, authUrl).searchParams;
    const link = back.get("link")!;
    expect(back.get("profile")).toBe("second");
    expect(link).toMatch(/^zuna:\/\/auth\/google\?code=/);
    expect(await call("auth.getLoginTokenStatus", { state })).toEqual({ status: "ready" });

    const exchange = { code: new URL(link).searchParams.get("code")!, verifier, deviceId };
    const invalid = { error: "EXTERNAL_TOKEN_INVALID" };
    // A wrong verifier must not use up the code, for the right one succeeds directly after it.
    // That success does use it up, as the last call shows.
    await expect(call("auth.importLoginToken", { ...exchange, verifier: "x" })).rejects.toMatchObject(
      invalid,
    );
    expect(await call("auth.importLoginToken", exchange)).toMatchObject({ suggestedUserName: "carol" });
    await expect(call("auth.importLoginToken", exchange)).rejects.toMatchObject(invalid);
  });

  it("comes back from VK only on the device that set out", async () => {
    const { state } = await call("auth.startVkAuthorization", { platform: "android", deviceId });
    const exchange = (from: string) =>
      call("auth.importVkAuthorization", { state, code: "carol", vkDeviceId: "vk", deviceId: from });
    // The refusal leaves the state usable, so a try from elsewhere does not spoil the sign-in of
    // the right device.
    await expect(exchange("another")).rejects.toMatchObject({ error: "EXTERNAL_TOKEN_INVALID" });
    expect(await exchange(deviceId)).toMatchObject({ type: "auth.authorizationSignUpRequired" });
  });
});
