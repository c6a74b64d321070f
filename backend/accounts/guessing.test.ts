/*
 * Tests the limits on guessing passwords, sending codes and asking about phone numbers, both for
 * those who go too far and for the owner who must not suffer for it. The guards share one `LIMIT`,
 * and `tryTooOften` makes one call more than that, so the last entry of its result shows whether
 * the limit holds. Alice gets a phone number before each test, so she can be reached by number,
 * name and address.
 */
import { beforeEach, describe, expect, it } from "vitest";
import {
  apiOf,
  backendPerTest,
  CONSENTS,
  emailOf,
  PASSWORD,
  type Person,
  refreshed,
  refusalOf,
  signedOutPhone,
  signIn,
  signUp,
} from "../../tests/support/wireClient";
import { DAY_MS, HOUR_MS } from "../core/time";

const LIMIT = 3;
const NUMBER = "+79161234567";
const backend = backendPerTest({
  guards: {
    passwordTries: LIMIT,
    codesPerDay: LIMIT,
    recoveriesPerDay: LIMIT,
    switchCodesPerDay: LIMIT,
    phoneNumbersPerDay: LIMIT,
  },
});
const stranger = apiOf(backend);
let alice: Person;

beforeEach(async () => {
  alice = await signUp(backend, "alice");
  await backend.control("user", { userId: alice.userId, phoneNumber: NUMBER });
});

/** The refusals of one more try than there may be. */
async function tryTooOften(attempt: (round: number) => Promise<unknown>): Promise<string[]> {
  const refusals: string[] = [];
  // With `<=` a limit of three gives four rounds, one after another. The round number lets an
  // attempt alternate between two ways.
  for (let round = 0; round <= LIMIT; round++) refusals.push(await refusalOf(attempt(round)));
  return refusals;
}

const guessPassword = (login: string) =>
  tryTooOften(() => stranger("auth.signIn", { login, password: "wrong", deviceId: "x" }));

describe("a stranger", () => {
  it("learns from no number of guesses which logins exist", async () => {
    // The first number belongs to nobody, and the other three logins all lead to alice.
    const [unknown, ...known] = await Promise.all(
      ["+79990000000", NUMBER, "alice", emailOf("alice")].map(guessPassword),
    );
    expect(unknown).toEqual([...Array(LIMIT).fill("AUTH_CREDENTIALS_INVALID"), "FLOOD_WAIT"]);
    // The whole lists must match: a login that exists may neither fail in another way nor meet its
    // limit in another round.
    expect(known).toEqual([unknown, unknown, unknown]);
  });

  it("gets no further tries by writing a login in another way", async () => {
    await guessPassword(NUMBER);
    await guessPassword("alice");
    // `bareLogin` turns these into `79161234567` and `alice`, the two logins whose tries have just
    // been used up.
    const writings = ["7 (916) 123-45-67", "@Alice"].map((login) =>
      refusalOf(stranger("auth.signIn", { login, password: "wrong", deviceId: "x" })),
    );
    expect(await Promise.all(writings)).toEqual(["FLOOD_WAIT", "FLOOD_WAIT"]);
  });

  it("gets no further tries by signing in between to an account of their own with a similar login", async () => {
    // Once `bareLogin` has dropped the hyphen, this address reads like that of alice.
    const email = "al-ice@example.com";
    const { authHash } = await stranger("auth.sendCode", { email, purpose: "signUp" });
    const code = await backend.latestCode(email);
    const form = { displayName: "M", userName: "mallory", password: PASSWORD, deviceId: "m", ...CONSENTS };
    await stranger("auth.signUp", { authHash, code, ...form });

    // Rounds 0 and 2 guess at alice, 1 and 3 sign in to mallory's account with the right password.
    // The last refusal thus falls on a right password, which shows that the successful round 1
    // gave no tries back.
    const refusals = await tryTooOften((round) => {
      const [login, password] = round % 2 ? [email, PASSWORD] : [emailOf("alice"), "wrong"];
      return stranger("auth.signIn", { login, password, deviceId: "m" });
    });
    expect(refusals.at(-1)).toBe("FLOOD_WAIT");
  });

  it("does not keep an owner from signing in by taking their number for a name", async () => {
    // These digits are now both mallory-style user name and alice's number without its plus;
    // `findByLogin` tries the number first.
    await signUp(backend, NUMBER.slice(1));
    expect((await signIn(backend, NUMBER.slice(1), "new")).userId).toBe(alice.userId);
  });

  it("locks the owner out neither of the sign-in nor of the recovery", async () => {
    await guessPassword("alice");
    // The providers take turns, but the codes are counted by purpose and address, so changing the
    // provider brings no more of them.
    const linked = await tryTooOften((round) =>
      stranger("auth.importExternalAuthorization", {
        provider: (["yandex", "google", "apple"] as const)[round % 3] ?? "apple",
        credential: emailOf("alice"),
        deviceId: "x",
      }),
    );
    expect(linked.at(-1)).toBe("EMAIL_CODE_LIMIT_EXCEEDED");

    const recover = (call: typeof stranger) => () =>
      call("auth.requestPasswordRecovery", { email: emailOf("alice") });
    expect((await tryTooOften(recover(stranger))).at(-1)).toBe("PASSWORD_RECOVERY_LIMIT_EXCEEDED");

    // The phone that alice already used has tries of its own, for the sign-in and for the recovery
    // alike.
    await signIn(backend, "alice", alice.deviceId);
    await recover(signedOutPhone(backend, alice.deviceId))();
  });
});

it("gives the account to no thief who keeps the owner's new phone out with wrong passwords", async () => {
  const thief = await signIn(backend, "alice", "thief");
  await backend.shiftClock(DAY_MS - HOUR_MS);
  await guessPassword("alice");
  // The owner's password is right, but the guesses have used up the tries for this new phone. The
  // thief's phone must still be pending when the day is over.
  expect(await refusalOf(signIn(backend, "alice", "own"))).toBe("FLOOD_WAIT");
  await backend.shiftClock(DAY_MS + HOUR_MS);
  expect(await refusalOf(refreshed(backend, thief).then(({ call }) => call("account.getLimits")))).toBe(
    "DEVICE_PENDING",
  );
});

it("lets nobody go through the phone numbers, whichever call tells of them", async () => {
  const mallory = await signUp(backend, "mallory");
  // The two calls take turns, and the fourth is refused after only two of each kind, so they share
  // one count.
  const ask = (round: number) =>
    round % 2
      ? mallory.call("account.exportCabinetToken", { purpose: "phoneVerification", phoneNumber: NUMBER })
      : mallory.call("account.sendConfirmPhoneCode", { phoneNumber: NUMBER, codeType: "sms", tier: "free" });
  expect(await tryTooOften(ask)).toEqual([
    ...Array(LIMIT).fill("PHONE_OCCUPIED"),
    "PHONE_CODE_LIMIT_EXCEEDED",
  ]);
});

it("texts a waiting phone only a few codes a day, and still takes the call of a user who has used them up", async () => {
  const phones = await Promise.all(["one", "other"].map((deviceId) => signIn(backend, "alice", deviceId)));
  // Two waiting phones take turns, so the limit belongs to the account and not to the device.
  const ask = (codeType: "sms" | "incomingCall") => (round: number) =>
    phones[round % 2]!.call("account.sendPrimarySwitchCode", { codeType });
  expect(await tryTooOften(ask("sms"))).toEqual([...Array(LIMIT).fill("ok"), "PHONE_CODE_LIMIT_EXCEEDED"]);
  // Asking for an incoming call still works when the texted codes are used up.
  await ask("incomingCall")(0);
  await backend.shiftClock(DAY_MS);
  const later = await signIn(backend, "alice", "one");
  await later.call("account.sendPrimarySwitchCode", { codeType: "sms" });
});
