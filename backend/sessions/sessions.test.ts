/*
 * Follows sessions through the backend's calls: how tokens are renewed and retired, what a second
 * sign-in does to the first, how a session ends, and what a waiting device may do. `phone` is
 * assigned anew before each test, so the tests do not depend on one another's sign-ins. They shift
 * the backend's clock instead of waiting, and compare refusals by status and error, as a client
 * sees them.
 */
import { generateKeyPairSync, sign } from "node:crypto";
import { beforeEach, describe, expect, it } from "vitest";
import type { Authorization, SessionProof } from "../../src/wire/auth";
import { HARDWARE_HEADER, SESSION_PROOF_PREFIX } from "../../src/wire/constants";
import {
  addTablet,
  apiOf,
  backendPerTest,
  PASSWORD,
  type Person,
  personOf,
  signIn,
  signUp,
  switchIdSeenBy,
} from "../../tests/support/wireClient";
import { DAY_MS, MINUTE_MS } from "../core/time";

const backend = backendPerTest();
let phone: Person;

beforeEach(async () => {
  phone = await signUp(backend, "alice");
});

/**
 * Sends no access token, since the refresh token alone leads to the session. A `proof` of null is
 * enough as long as neither the session nor the grant carries a key.
 */
const refresh = ({ refreshToken = "" }: { refreshToken?: string }, proof: SessionProof | null = null) =>
  apiOf(backend)("auth.refreshAuthorization", { refreshToken, proof });

/**
 * Exports the key in the form that `bindSessionKey` parses. Another curve gives a valid key that
 * must still be refused.
 */
function newSessionKey(namedCurve = "P-256") {
  const { publicKey, privateKey } = generateKeyPairSync("ec", { namedCurve });
  const signer = { key: privateKey, dsaEncoding: "ieee-p1363" } as const;
  return {
    publicKey: publicKey.export({ type: "spki", format: "der" }).toString("base64"),
    // The default is the real time, which is fresh only while the backend's clock has not been
    // shifted by more than the proof window. An explicit `ts` makes a stale proof with a correct
    // signature.
    prove: (ts = Date.now()) => ({
      ts,
      signature: sign("sha256", Buffer.from(SESSION_PROOF_PREFIX + ts), signer).toString("base64"),
    }),
  };
}

describe("tokens", () => {
  it("expire and are renewed, and an old one works until two minutes after its successor was first used", async () => {
    // An access token lives 900 seconds, which is 15 minutes, so this is just past its end.
    await backend.shiftClock(16 * MINUTE_MS);
    await expect(phone.call("updates.getState")).rejects.toMatchObject({ status: 401 });
    // `lost` plays an answer that never arrived: the phone goes on with its old token. The restart
    // in between shows that grants outlast the process.
    const { tokens: lost } = await refresh(phone.tokens);
    await backend.restart();

    await backend.shiftClock(DAY_MS);
    const { tokens } = await refresh(phone.tokens);
    await apiOf(backend, tokens.accessToken)("updates.getState");
    // This first use of `tokens` retires both grants issued before it. The old token still works
    // right afterwards, within its two minutes.
    const { tokens: next } = await refresh(tokens);
    await refresh(phone.tokens);

    // Well past the two minutes left to the older tokens. `next` was issued after them and keeps
    // its full life, because a refresh retires only grants that expire before the one it was
    // called with.
    await backend.shiftClock(DAY_MS + 3 * MINUTE_MS);
    for (const old of [phone.tokens, lost]) {
      await expect(refresh(old)).rejects.toMatchObject({ status: 401 });
    }
    await expect(refresh(next)).resolves.toMatchObject({ deviceRole: "primary" });
  });

  it("outlive the lost answer of a call that replaces the session", async () => {
    const phoneNumber = "+79161234567";
    const method = { codeType: "sms", tier: "free" } as const;
    const { authHash } = await phone.call("account.sendConfirmPhoneCode", { phoneNumber, ...method });
    // The answer is dropped, as if lost on the way. The old refresh token has to lead into the
    // session that replaced its own, and must not be retired before the phone has shown that it
    // holds a newer one.
    await phone.call("account.confirmPhone", { authHash, code: await backend.latestCode(phoneNumber) });
    await backend.shiftClock(DAY_MS);
    await expect(refresh(phone.tokens)).resolves.toMatchObject({ deviceRole: "primary" });
  });

  it("cannot be rewritten, and a bad one does not hinder an open call", async () => {
    const [header, payload, signature] = phone.tokens.accessToken.split(".");
    // Only the expiry is moved. The signature covers header and payload together, so the old one
    // no longer fits.
    const claims = { ...JSON.parse(Buffer.from(payload!, "base64url").toString()), exp: 2 ** 40 };
    const forged = apiOf(
      backend,
      [header, Buffer.from(JSON.stringify(claims)).toString("base64url"), signature].join("."),
    );
    await expect(forged("updates.getState")).rejects.toMatchObject({ status: 401, error: "UNAUTHORIZED" });
    // The name was signed up in small letters, so this also shows that case does not matter.
    await expect(forged("account.checkUsername", { userName: "ALICE" })).resolves.toEqual({
      available: false,
    });
  });

  it("need a fresh proof once a key is bound", async () => {
    const { publicKey, prove } = newSessionKey();
    const bind = (key: string) => phone.call("account.bindSessionKey", { publicKey: key });
    // The first does not parse; the second parses but has the wrong curve. Neither may be stored,
    // or the right key below would be refused as already bound.
    for (const wrong of ["nonsense", newSessionKey("P-384").publicKey]) {
      await expect(bind(wrong)).rejects.toMatchObject({ error: "SESSION_KEY_INVALID" });
    }
    await bind(publicKey);
    await expect(bind(publicKey)).rejects.toMatchObject({ status: 409 });

    // The rows follow the order of checks in `verifyProof`: no proof, one signed by another key,
    // and one that is rightly signed but six minutes old. The proof is checked before any grant
    // changes, so the same refresh token still succeeds afterwards.
    for (const [proof, refusal] of [
      [null, { status: 401, error: "SESSION_PROOF_REQUIRED" }],
      [newSessionKey().prove(), { status: 401, error: "SESSION_PROOF_INVALID" }],
      [
        prove(Date.now() - 6 * MINUTE_MS),
        { status: 400, error: "SESSION_PROOF_STALE", serverTime: expect.any(Number) },
      ],
    ] as const) {
      await expect(refresh(phone.tokens, proof)).rejects.toMatchObject(refusal);
    }
    await refresh(phone.tokens, prove());
  });
});

describe("a second sign-in", () => {
  it("on the same device starts unbound, takes the hub over, and is no way around the old key", async () => {
    const { publicKey, prove } = newSessionKey();
    await phone.call("account.bindSessionKey", { publicKey });
    const hub = await phone.connect();
    const again = await signIn(backend, "Alice@Example.com", phone.deviceId);

    // The access token names the replaced session, so it is refused. The refresh token leads into
    // the new session, but its grant has inherited the old key and still asks for a proof.
    await expect(phone.call("updates.getState")).rejects.toMatchObject({ status: 401 });
    await expect(refresh(phone.tokens)).rejects.toMatchObject({ error: "SESSION_PROOF_REQUIRED" });
    await refresh(phone.tokens, prove());
    // Another key can be bound because the new session has none of its own. The hub from before
    // still answers, since `startSession` cuts a connection only when the role changes.
    await again.call("account.bindSessionKey", newSessionKey());
    await hub.invoke("Ping");
  });

  // The columns are the case, the hardware the owner names, the hardware the applicant names, and
  // the role the applicant gets. In the last row neither tells, and two silences do not count as a
  // match.
  it.each([
    ["the same hardware", "own", "own", "primary"],
    ["other hardware", "own", "stolen", "pending"],
    ["no word of its hardware", "own", "", "pending"],
    ["as little word of its hardware as the owner gave", "", "", "pending"],
  ])("under the primary's id, with %s", async (_, ownHardware, hardware, deviceRole) => {
    const form = { login: "alice", password: PASSWORD, deviceId: phone.deviceId };
    const enter = (id: string) => apiOf(backend, undefined, { [HARDWARE_HEADER]: id })("auth.signIn", form);
    // Logging out removes the first session, so the owner can sign in again with the hardware of
    // this row and keep the device id.
    await phone.call("auth.logOut");
    const owner = personOf(backend, (await enter(ownHardware)) as Authorization, phone.deviceId);

    expect(await enter(hardware)).toMatchObject({ deviceRole });
    if (deviceRole === "primary") return;
    // That this call succeeds shows that the applicant got an id of its own and did not replace
    // the owner's session.
    expect(await owner.call("account.getPrimarySwitch")).toMatchObject({ isNewDevice: false });
  });

  it("on another phone, once it is approved, ends the first, which learns why, and leaves linked devices alone", async () => {
    const tablet = await addTablet(backend, phone);
    await signIn(backend, "alice", "new phone");
    const hub = await phone.connect();
    await phone.call("account.approvePrimarySwitch", {
      switchId: await switchIdSeenBy(phone),
      transfer: null,
    });

    // The revoked session stays on the old phone's device, which is why the reason can still be
    // told. Had it been removed, these calls would end in a plain UNAUTHORIZED.
    const revoked = { error: "SESSION_REVOKED", reason: "replaced" };
    await expect(phone.call("updates.getState")).rejects.toMatchObject({ status: 403, ...revoked });
    await expect(refresh(phone.tokens)).rejects.toMatchObject({ status: 401, ...revoked });
    await expect(phone.connect()).rejects.toThrow("401");
    await hub.closed;
    expect(hub.heardSoFar.nudges).toBe(1);
    // The old phone is missing because the list holds live sessions only. The tablet stays because
    // `revokeSession` spares linked devices when the reason is "replaced".
    expect(await tablet.call("account.getAuthorizations")).toMatchObject([
      { deviceId: tablet.deviceId, role: "linked", isCurrent: true },
      { deviceId: "new phone", role: "primary", isCurrent: false },
    ]);
  });
});

describe("the end of a session", () => {
  it("takes linked devices along with the phone", async () => {
    const tablet = await addTablet(backend, phone);
    await phone.call("auth.logOut");
    // The tablet keeps its revoked session and hears the reason. The phone's own session is
    // removed at logout, so its refresh finds nothing and gets 401.
    await expect(tablet.call("updates.getState")).rejects.toMatchObject({
      status: 403,
      reason: "primary_gone",
    });
    await expect(refresh(phone.tokens)).rejects.toMatchObject({ status: 401 });
  });

  it("is never told to the device's next session", async () => {
    const first = await addTablet(backend, phone);
    // The second round finds no live session, and `revokeSession` returns at once. The call must
    // succeed all the same, for a client that missed the first answer.
    for (const _time of ["ended", "and again, after a lost answer"])
      await phone.call("account.resetAuthorization", { deviceId: first.deviceId });
    const second = await addTablet(backend, phone);

    const revocation = { type: "updateDevice", deviceId: first.deviceId, action: { type: "revoked" } };
    // The phone's log does hold the revocation, so its absence from the tablet's news comes from
    // hiding it there and not from a missing update.
    expect(await phone.news()).toContainEqual(revocation);
    expect(await second.news()).not.toContainEqual(revocation);
    // 401 and not 403: the old token belongs to a replaced session, and word of a revocation would
    // sign the tablet out of its new one.
    await expect(first.call("updates.getState")).rejects.toMatchObject({ status: 401 });
  });

  it("comes with a ban, which also refuses the next sign-in", async () => {
    await backend.control("user", { userId: phone.userId, blocked: { reason: "spam" } });
    await expect(phone.call("updates.getState")).rejects.toMatchObject({ error: "SESSION_REVOKED" });
    // `signIn` checks for a ban before anything else, so the attempt adds neither a device nor a
    // request to the account.
    await expect(signIn(backend, "alice", "x")).rejects.toMatchObject({
      status: 403,
      error: "USER_BLOCKED",
      reason: "spam",
    });
  });
});

it("lets a waiting device follow its log, and little else", async () => {
  // Puts the signed-up phone itself into the waiting role. Its session stays live, so the refusal
  // names the role, and the hub still opens.
  await backend.control("session", { ...phone.address, role: "pending" });
  await expect(phone.call("chat.getConversations")).rejects.toMatchObject({
    status: 403,
    error: "DEVICE_PENDING",
  });
  const hub = await phone.connect();
  expect(await hub.invoke("Subscribe", "1", 100)).toMatchObject({ type: "updates.differenceEmpty" });
});
