import { beforeEach, describe, expect, it } from "vitest";
import {
  apiOf,
  backendPerTest,
  emailOf,
  type Person,
  refusalOf,
  signIn,
  signUp,
} from "../../tests/support/wireClient";
import { DAY_MS } from "../core/time";

const LIMIT = 3;
const NUMBER = "+79161234567";
const backend = backendPerTest({
  guards: { passwordTries: LIMIT, codesPerDay: LIMIT, switchCodesPerDay: LIMIT, phoneNumbersPerDay: LIMIT },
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
  for (let round = 0; round <= LIMIT; round++) refusals.push(await refusalOf(attempt(round)));
  return refusals;
}

const guessPassword = (login: string) =>
  tryTooOften(() => stranger("auth.signIn", { login, password: "wrong", deviceId: "x" }));

describe("a stranger", () => {
  it("learns from no number of guesses which logins exist", async () => {
    const [unknown, ...known] = await Promise.all(
      ["+79990000000", NUMBER, "alice", emailOf("alice")].map(guessPassword),
    );
    expect(unknown).toEqual([...Array(LIMIT).fill("AUTH_CREDENTIALS_INVALID"), "FLOOD_WAIT"]);
    expect(known).toEqual([unknown, unknown, unknown]);
  });

  it("gets no further tries by writing a login in another way", async () => {
    await guessPassword(NUMBER);
    await guessPassword("alice");
    const writings = ["7 (916) 123-45-67", "@Alice"].map((login) =>
      refusalOf(stranger("auth.signIn", { login, password: "wrong", deviceId: "x" })),
    );
    expect(await Promise.all(writings)).toEqual(["FLOOD_WAIT", "FLOOD_WAIT"]);
  });

  it("locks the owner out neither of the sign-in nor of the recovery", async () => {
    await guessPassword("alice");
    const linked = await tryTooOften((round) =>
      stranger("auth.importExternalAuthorization", {
        provider: (["yandex", "google", "apple"] as const)[round % 3] ?? "apple",
        credential: emailOf("alice"),
        deviceId: "x",
      }),
    );
    expect(linked.at(-1)).toBe("EMAIL_CODE_LIMIT_EXCEEDED");

    await signIn(backend, "alice", alice.deviceId);
    await stranger("auth.requestPasswordRecovery", { email: emailOf("alice") });
  });
});

it("lets nobody go through the phone numbers, whichever call tells of them", async () => {
  const mallory = await signUp(backend, "mallory");
  const ask = (round: number) =>
    round % 2
      ? mallory.call("account.exportCabinetToken", { purpose: "phoneVerification", phoneNumber: NUMBER })
      : mallory.call("account.sendConfirmPhoneCode", { phoneNumber: NUMBER, codeType: "sms", tier: "free" });
  expect(await tryTooOften(ask)).toEqual([...Array(LIMIT).fill("PHONE_OCCUPIED"), "FLOOD_WAIT"]);
});

it("texts a waiting phone only a few codes a day, and still takes the call of a user who has used them up", async () => {
  const phones = await Promise.all(["one", "other"].map((deviceId) => signIn(backend, "alice", deviceId)));
  const ask = (codeType: "sms" | "incomingCall") => (round: number) =>
    phones[round % 2]!.call("account.sendPrimarySwitchCode", { codeType });
  expect(await tryTooOften(ask("sms"))).toEqual([...Array(LIMIT).fill("ok"), "FLOOD_WAIT"]);
  await ask("incomingCall")(0);
  await backend.shiftClock(DAY_MS);
  const later = await signIn(backend, "alice", "one");
  await later.call("account.sendPrimarySwitchCode", { codeType: "sms" });
});
