/*
 * Tests how a phone number is confirmed, by a texted code or by an incoming call, and how free and
 * paid tries limit this. `send` opens a challenge and yields its `authHash`; `confirm` fetches the
 * latest code for the number and hands it in under that hash. Confirming replaces the session, so
 * a test that goes on as the same person calls `refreshed` first.
 */
import { beforeEach, expect, it } from "vitest";
import {
  addTablet,
  apiOf,
  backendPerTest,
  type Person,
  refreshed,
  signIn,
  signUp,
} from "../../tests/support/wireClient";
import { DAY_MS, MINUTE_MS } from "../core/time";

const backend = backendPerTest();
const phoneNumber = "+79161234567";
let alice: Person;

beforeEach(async () => {
  alice = await signUp(backend, "alice");
});

/**
 * The default is evaluated at each call, so it follows `alice` when a test assigns her anew.
 */
const send = (codeType: string, tier = "free", { call } = alice) =>
  call("account.sendConfirmPhoneCode", { phoneNumber, codeType, tier });
const confirm = async (authHash: string, { call } = alice) =>
  call("account.confirmPhone", { authHash, code: await backend.latestCode(phoneNumber) });

it("links the number under a new session of the same role, and signs in by it", async () => {
  const tablet = await addTablet(backend, alice);
  const { authHash } = await send("sms", "free", tablet);
  // The challenge belongs to the tablet's device. Another device of the same account is refused,
  // and the tablet can still use the code afterwards.
  await expect(confirm(authHash, alice)).rejects.toThrow("AUTH_HASH_INVALID");
  const { user, tokens } = await confirm(authHash, tablet);

  expect(user.phoneNumber).toBe(phoneNumber);
  // The session that confirmed has ended, so its access is gone.
  await expect(tablet.call("account.getLimits")).rejects.toMatchObject({ status: 401 });
  const refresh = { refreshToken: tokens.refreshToken, proof: null };
  expect(await apiOf(backend)("auth.refreshAuthorization", refresh)).toMatchObject({ deviceRole: "linked" });
  // The same hash and code are accepted a second time, whereas a new `send` for the linked number
  // is refused below.
  const repeated = await confirm(authHash, await refreshed(backend, tablet));
  expect(repeated.user.phoneNumber, "asked again after a lost answer").toBe(phoneNumber);
  await expect(send("sms")).rejects.toThrow("PHONE_ALREADY_LINKED");
  expect((await signIn(backend, "+7 (916) 123-45-67", alice.deviceId)).userId).toBe(alice.userId);
});

it("takes a code again when the answer was lost", async () => {
  const { authHash } = await send("sms");
  await confirm(authHash);
  alice = await refreshed(backend, alice);
  expect((await confirm(authHash)).user.phoneNumber).toBe(phoneNumber);
});

it("counts wrong codes, and then refuses the right one too", async () => {
  const { authHash } = await send("sms");
  const guess = () => alice.call("account.confirmPhone", { authHash, code: "wrong" });
  // Five attempts are allowed. Four wrong codes leave 4, 3, 2 and 1, and the fifth reaches zero
  // and gets the other error.
  for (const attemptsLeft of [4, 3, 2, 1]) await expect(guess()).rejects.toMatchObject({ attemptsLeft });
  await expect(guess()).rejects.toThrow("CODE_ATTEMPTS_EXCEEDED");
  // `checkSmsCode` looks at the attempts left before it compares the code.
  await expect(confirm(authHash)).rejects.toThrow("CODE_ATTEMPTS_EXCEEDED");
});

it("confirms a call only when it has come, and again when the answer was lost", async () => {
  const missed = await send("incomingCall");
  const statusOf = async ({ authHash }: typeof missed) =>
    (await alice.call("account.getConfirmPhoneStatus", { authHash })).type;
  expect(await statusOf(missed)).toBe("phoneStatusPending");
  // A call is awaited for five minutes, but its challenge is kept for a day. After six minutes it
  // is therefore still found, and reported as expired.
  await backend.shiftClock(6 * MINUTE_MS);
  expect(await statusOf(missed)).toBe("phoneStatusExpired");

  const placed = await send("incomingCall");
  await backend.control("phoneCall", { authHash: placed.authHash });
  expect(await statusOf(placed)).toBe("phoneStatusConfirmed");
  alice = await refreshed(backend, alice);
  expect(await statusOf(placed)).toBe("phoneStatusConfirmed");
});

it("refuses a number that another account has taken, also in the meantime", async () => {
  const { authHash } = await send("sms");
  // Boris gets the number while alice's code is outstanding. Her code is right, so only the test
  // made at linking can refuse her.
  await backend.control("user", { userId: (await signUp(backend, "boris")).userId, phoneNumber });
  await expect(confirm(authHash)).rejects.toThrow("PHONE_OCCUPIED");
  await expect(send("sms")).rejects.toThrow("PHONE_OCCUPIED");
  // The purchase is refused before there is an address to pay at.
  const purchase = alice.call("account.exportCabinetToken", { purpose: "phoneVerification", phoneNumber });
  await expect(purchase).rejects.toThrow("PHONE_OCCUPIED");
});

it("counts no free tries from a time when the server's clock ran ahead", async () => {
  await backend.shiftClock(60 * DAY_MS);
  alice = await refreshed(backend, alice);
  await send("sms");
  await backend.shiftClock(0);
  const { options } = await alice.call("account.getPhoneVerificationOptions", { phoneNumber });
  // The try was stored with an expiry 60 days ahead, beyond the end of the current day and month,
  // so it does not count and both allowances are full. The second option is the free text message.
  expect(options[1]).toMatchObject({ left: { day: 3, month: 6 } });
});

it("counts the free tries and those of a paid pack for each method", async () => {
  const exhaust = async (method: string, tier: string) => {
    // Three tries are both the free allowance of a day and the size of a pack for one method.
    for (let tries = 0; tries < 3; tries++) await send(method, tier);
  };
  await exhaust("sms", "free");
  // The month still has three tries left, so the day is the window named. The wait depends on the
  // time of day, so only its type is checked.
  await expect(send("sms")).rejects.toMatchObject({
    status: 429,
    window: "day",
    retryAfter: expect.any(Number),
  });
  await expect(send("sms", "paid")).rejects.toThrow("PAYMENT_REQUIRED");

  const { url } = await alice.call("account.exportCabinetToken", {
    purpose: "phoneVerification",
    phoneNumber,
  });
  await fetch(url, { method: "POST", body: "action=pay&sku=phoneVerification", redirect: "manual" });
  await exhaust("sms", "paid");
  await expect(send("sms", "paid")).rejects.toMatchObject({ window: "pack" });
  const { options, pack } = await alice.call("account.getPhoneVerificationOptions", { phoneNumber });
  // After the pack come the free call, the free text, the paid call and the paid text. Paid tries
  // leave the free month at 3, and the pack lasts while one method has tries left.
  expect([pack, ...options.map(({ left }) => left)]).toEqual([
    { paid: true },
    { day: 3, month: 6 },
    { day: 0, month: 3 },
    { pack: 3 },
    { pack: 0 },
  ]);

  // The last paid call brings both methods to zero. That removes the pack, and the product counts
  // as unpaid and can be bought again.
  await exhaust("incomingCall", "paid");
  expect(await alice.call("payments.getPhoneVerificationState")).toEqual({ type: "phoneVerificationUnpaid" });
});
