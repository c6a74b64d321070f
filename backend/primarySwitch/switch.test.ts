/*
 * Plays the switch of an account to a new phone through the API, with two or more devices per
 * test. Before each test the owner has a primary phone, a PIN, a phone number and one contact, and
 * a second phone has signed in and waits. The tests then confirm, withdraw, deny or outwait that
 * request. They read the outcome from the fate of each session, from error codes and from what the
 * phones and the contact receive. Long waits are passed by shifting the backend's clock.
 */
import { beforeEach, describe, expect, it } from "vitest";
import type { Authorization } from "../../src/wire/auth";
import {
  addTablet,
  apiOf,
  backendPerTest,
  befriend,
  CONSENTS,
  emailOf,
  type Hub,
  PASSWORD,
  type Person,
  personOf,
  refusalOf,
  signIn,
  signUp,
  switchIdSeenBy,
} from "../../tests/support/wireClient";
import { DAY_MS, HOUR_MS, MINUTE_MS } from "../core/time";

/**
 * The sign-in in beforeEach already uses one of these, so three more sign-ins exhaust the limit.
 * Asking again from a phone that is signed in is counted apart from sign-ins.
 */
const LIMIT = 4;
const backend = backendPerTest({ guards: { switchesPerDay: LIMIT } });
const NUMBER = "+79161234567";
let old: Person;
let next: Person;
let boris: Person;
let switchId: string;

// The order matters: the old phone registers for pushes before the new one signs in, because that
// sign-in opens the request and sends the push that the tests look for. The new phone registers
// afterwards, to hear later that it was let in.
beforeEach(async () => {
  [old, boris] = await Promise.all([signUp(backend, "alice"), signUp(backend, "boris")]);
  await befriend(old, boris);
  await old.call("account.setPin", { pin: "2468" });
  await backend.control("user", { userId: old.userId, phoneNumber: NUMBER });
  await takePushes(old);
  next = await signIn(backend, "alice", "next");
  await takePushes(next);
  switchId = await switchIdSeenBy(next);
});

/** The push token is the device's id. */
function takePushes({ call, deviceId }: Person) {
  const rest = { voipPushToken: null, platform: "Android", appVersion: "1", pushDiagnostics: null } as const;
  return call("account.registerDevice", {
    ...rest,
    deviceId,
    deviceName: deviceId,
    push: { type: "pushFcm", token: deviceId },
  });
}

/** Other hardware than that device's. */
async function enterAs(deviceId: string): Promise<Person> {
  // Claims the id and nothing more. The same id given to signIn brings the owner's phone back as
  // primary, while a phone that enters here stays pending.
  const form = { login: "alice", password: PASSWORD, deviceId };
  return personOf(backend, (await apiOf(backend)("auth.signIn", form)) as Authorization, deviceId);
}

/** Gives the device's role, or the reason why its session has ended. */
const fateOf = ({ tokens }: Person) =>
  apiOf(backend)("auth.refreshAuthorization", { refreshToken: tokens.refreshToken, proof: null }).then(
    ({ deviceRole }) => deviceRole,
    ({ reason }) => reason,
  );
/**
 * Results keep the order of the arguments. A session that ended without a stated reason, as after
 * a sign-out, gives undefined.
 */
const fatesOf = (...people: Person[]) => Promise.all(people.map(fateOf));

/** The sweep that a shift sets off sees the later time, and the access tokens stay good. */
async function pass(ms: number): Promise<void> {
  // A shift sets the distance from the present and does not add to the last one. The second call
  // therefore brings the clock back, and a later pass of a day again looks one day ahead, not two.
  await backend.shiftClock(ms);
  await backend.shiftClock(0);
}

async function byCall(): Promise<void> {
  const { authHash } = await next.call("account.sendPrimarySwitchCode", { codeType: "incomingCall" });
  const status = () => next.call("account.getPrimarySwitchCodeStatus", { authHash });
  expect(await status()).toEqual({ type: "phoneStatusPending" });
  // Stands for the call coming in from the user's number. Until then the status stays pending, and
  // afterwards the same query reports the completed switch.
  await backend.control("phoneCall", { authHash });
  expect(await status()).toEqual({ type: "primarySwitchCompleted" });
}

async function bySms(): Promise<void> {
  const { authHash } = await next.call("account.sendPrimarySwitchCode", { codeType: "sms" });
  const confirm = (code: string) => next.call("account.confirmPrimarySwitchCode", { authHash, code });
  // A wrong code must not use up the authHash, since the right code is sent with the same one
  // below.
  await expect(confirm("wrong")).rejects.toMatchObject({ error: "CODE_INVALID" });
  const code = await backend.latestCode(NUMBER);
  // The second turn arrives when the switch is already complete and must still get the same
  // answer, or a phone that lost the first one would take its success for a failure.
  for (const _time of ["confirmed", "and again, after a lost answer"])
    expect(await confirm(code)).toEqual({ type: "primarySwitchCompleted" });
}

it("keeps a new phone out, and shows each of the two its own view", async () => {
  await next.call("account.setPrimarySwitchKey", { switchId, publicKey: "key" });
  // A pending phone is signed in, yet the backend refuses it the conversations.
  await expect(next.call("chat.getConversations")).rejects.toMatchObject({ error: "DEVICE_PENDING" });
  const shared = { switchId, transferKey: "key", pinAvailable: true, phoneMethods: ["incomingCall", "sms"] };
  expect(await old.call("account.getPrimarySwitch")).toMatchObject({
    ...shared,
    isNewDevice: false,
    newDevice: { deviceName: "next" },
  });
  expect(await next.call("account.getPrimarySwitch")).toMatchObject({ ...shared, isNewDevice: true });
  // The array has to match in length too, so the old phone got exactly one push and setting the
  // key sent no second one.
  expect(await backend.pushes(old.deviceId)).toMatchObject([{ data: { type: "primary_switch", switchId } }]);
});

// The rows hold functions because the table is built before beforeEach has assigned the phones and
// the switchId. The last column is the level that contacts are told: a proof or an approval counts
// as confirmed, a wait that ran out does not.
it.each([
  ["approval", () => old.call("account.approvePrimarySwitch", { switchId, transfer: null }), "confirmed"],
  ["the PIN", () => next.call("account.confirmPrimarySwitchPin", { switchId, pin: "2468" }), "confirmed"],
  ["a call", byCall, "confirmed"],
  ["an SMS", bySms, "confirmed"],
  ["its wait, across a restart", () => backend.restart().then(() => pass(DAY_MS)), "unconfirmed"],
])("completes by %s", async (_, confirm, level) => {
  // Linked devices have to survive the switch: the tablet keeps its role although the phone it was
  // linked beside is replaced.
  const tablet = await addTablet(backend, old);
  await confirm();
  expect(await fatesOf(old, next, tablet)).toEqual(["replaced", "primary", "linked"]);
  expect(await boris.news()).toContainEqual(expect.objectContaining({ type: "updatePeerSecurity", level }));
  // None of these ways brought a history along, so there is nothing to download even for the phone
  // that won.
  await expect(next.call("account.getTransferDownloadUrl", { switchId })).rejects.toMatchObject({
    status: 404,
  });
});

it.each([
  ["gives up", () => old.call("account.cancelTransfer", { switchId })],
  ["has been silent for long", () => backend.shiftClock(6 * MINUTE_MS)],
])(
  "waits for the history that the old phone has begun to hand over, until that phone %s",
  async (_, stop) => {
    // The code is requested before the hand-over starts, so that the call below comes in while the
    // hand-over is running.
    const { authHash } = await next.call("account.sendPrimarySwitchCode", { codeType: "incomingCall" });
    // Asking for the upload address starts the hand-over. The allowance is five minutes plus the
    // upload time at 64 KiB a second, which for one byte is about 0.015 ms, so a silence of six
    // minutes outlasts it.
    await old.call("account.getTransferUploadUrl", { switchId, size: 1 });
    expect(await next.call("account.getPrimarySwitch")).toMatchObject({ isHandedOver: true });
    const confirm = () => next.call("account.confirmPrimarySwitchPin", { switchId, pin: "2468" });
    await expect(confirm()).rejects.toMatchObject({ error: "PRIMARY_SWITCH_HANDED_OVER" });
    await backend.control("phoneCall", { authHash });
    const status = () => next.call("account.getPrimarySwitchCodeStatus", { authHash });
    // The call has come in, but it must not complete the switch now, or the chats would stay
    // behind on the old phone.
    expect(await status()).toEqual({ type: "phoneStatusPending" });
    expect(await fatesOf(old, next)).toEqual(["primary", "pending"]);

    await stop();
    expect(await next.call("account.getPrimarySwitch")).toMatchObject({ isHandedOver: false });
    // The PIN that was refused above is accepted now, so the refusal neither closed the request
    // nor spent the PIN.
    await confirm();
    expect(await fatesOf(old, next)).toEqual(["replaced", "primary"]);
  },
);

it("completes by nothing else", async () => {
  const tablet = await addTablet(backend, old);
  const approve = ({ call }: Person) => call("account.approvePrimarySwitch", { switchId, transfer: null });
  // Three callers fail for three reasons: the first is still pending, the second is linked but not
  // primary, and the third is primary in another account, where this switchId does not exist.
  await expect(approve(next)).rejects.toMatchObject({ error: "DEVICE_PENDING" });
  await expect(approve(tablet)).rejects.toMatchObject({ error: "DEVICE_NOT_PRIMARY" });
  await expect(approve(boris)).rejects.toMatchObject({ error: "PRIMARY_SWITCH_NOT_FOUND" });
  await expect(next.call("account.confirmPrimarySwitchPin", { switchId, pin: "0000" })).rejects.toMatchObject(
    { error: "ACCOUNT_PIN_INVALID" },
  );
  // Describes a file that was never uploaded. The approval has to fail before the switch
  // completes, which the old phone's role at the end of the test confirms.
  const transfer = { size: 7, iv: "iv", sha256: "never uploaded", wrappedKey: "key" };
  await expect(old.call("account.approvePrimarySwitch", { switchId, transfer })).rejects.toMatchObject({
    error: "INPUT_INVALID",
  });
  // Stops an hour short of the day, so the request is still open when the phone withdraws it.
  await pass(DAY_MS - HOUR_MS);

  for (const _time of ["withdrawn", "and again, after a lost answer"])
    expect(await next.call("account.cancelPrimarySwitch", { switchId })).toEqual({
      type: "primarySwitchNone",
    });
  // The full day has now passed, but a withdrawn request has no wait left to run out. The phone
  // keeps its pending role without having a request.
  await pass(DAY_MS);
  expect(await old.call("account.getPrimarySwitch")).toEqual({ type: "primarySwitchNone" });
  expect(await fatesOf(old, next)).toEqual(["primary", "pending"]);
});

it("lets the waiting phone in, and tells it, when the primary one signs out", async () => {
  await old.call("auth.logOut");
  // With a single phone waiting, the owner's own sign-out settles the switch at once. The tests
  // below show that a sign-out forced by a tablet does not, nor one while two phones wait.
  expect(await fateOf(next)).toBe("primary");
  expect(await backend.pushes("next")).toMatchObject([{ data: { type: "primary_switch", switchId } }]);
});

describe("a thief with a tablet and the password", () => {
  let tablet: Person;
  beforeEach(async () => {
    tablet = await addTablet(backend, old);
  });
  // A linked tablet may end the session of the primary phone. The tests of this group check that
  // this power does not extend to choosing the next primary one.
  const signOutOwner = () => tablet.call("account.resetAuthorization", { deviceId: old.deviceId });

  it.each([
    ["the phone that waits already", async () => next],
    ["a phone that comes afterwards", () => signIn(backend, "alice", "later")],
    [
      "one that asks again",
      async () => {
        // Withdrawing and asking again creates a new request after the owner is gone, which must
        // not count as entering an account without a primary phone.
        await next.call("account.cancelPrimarySwitch", { switchId });
        await next.call("account.requestPrimarySwitch");
        return next;
      },
    ],
    ["one that claims the id of the owner's phone", () => enterAs(old.deviceId)],
  ])("signs the owner out, and gains nothing for %s", async (_, bringPhone) => {
    // Has to precede bringPhone, so that a phone that comes or asks again finds no primary one in
    // its way.
    await signOutOwner();
    const phone = await bringPhone();
    expect(await fateOf(phone)).toBe("pending");
    expect(await phone.call("account.getPrimarySwitch")).toMatchObject({ type: "primarySwitchPending" });

    // The owner's own phone needs no more than the password.
    expect(await fateOf(await signIn(backend, "alice", old.deviceId))).toBe("primary");
  });

  it.each([
    ["by its id", () => tablet.call("account.resetAuthorization", { deviceId: next.deviceId }), "primary"],
    ["along with all others", () => tablet.call("auth.resetAuthorizations"), undefined],
  ])("cannot end the session of the owner's new phone %s", async (_, end, fateOfOld) => {
    // If the call is refused, the error must be this one; a call that succeeds passes as well.
    // What counts is the next line, where the new phone is still pending either way.
    await end().catch(({ error }) => expect(error).toBe("DEVICE_NOT_PRIMARY"));
    expect(await fatesOf(old, next)).toEqual([fateOfOld, "pending"]);
    await next.call("account.confirmPrimarySwitchPin", { switchId, pin: "2468" });
    // The tablet stays linked where the old phone was still primary at the moment of the switch.
    // Where its session had been ended before, the tablet's session ends too.
    expect(await fatesOf(next, tablet)).toEqual(["primary", fateOfOld ? "linked" : "primary_gone"]);
  });

  it("neither lets their phone in by their own number, nor takes the owner's number from them", async () => {
    const phoneNumber = "+79990000000";
    const { authHash } = await tablet.call("account.sendConfirmPhoneCode", {
      phoneNumber,
      codeType: "sms",
      tier: "free",
    });
    await tablet.call("account.confirmPhone", { authHash, code: await backend.latestCode(phoneNumber) });
    // The code is read from the owner's number, so this would fail if the number just confirmed on
    // the tablet had taken its place.
    await bySms();
    expect(await fateOf(next)).toBe("primary");
  });

  it.each([
    ["the PIN", () => next.call("account.confirmPrimarySwitchPin", { switchId, pin: "2468" })],
    ["the number", bySms],
    ["the wait", () => pass(DAY_MS)],
  ])("does not keep out an owner whose phone is lost: %s lets the new one in", async (_, confirm) => {
    await signOutOwner();
    await confirm();
    expect(await fateOf(next)).toBe("primary");
    // Once the new phone has become primary and signs out itself, the next one is let in at once.
    // The forced sign-out has thus left no lasting lock on the account.
    await next.call("auth.logOut");
    expect(await fateOf(await signIn(backend, "alice", "another"))).toBe("primary");
  });
});

describe("what is written during a switch", () => {
  let hub: Hub;
  let conversationId: string;
  beforeEach(async () => {
    // Messages are encrypted for single devices, so the waiting phone needs published keys before
    // anyone can write to it.
    await Promise.all([old, next, boris].map((phone) => phone.publishKeys()));
    ({ conversationId } = await boris.call("chat.resolveDirect", { userId: old.asInput }));
    hub = await boris.connect();
  });
  // Takes one text for each phone addressed, which lets a test leave a phone out and see whether
  // the backend insists on it.
  const send = (...to: [Person, string][]) =>
    hub.invoke("SendMessage", {
      conversationId,
      envelopeKind: "olm_message",
      payloads: to.map(([phone, text]) => phone.payload(text)),
    });
  const receivedBy = async (phone: Person) =>
    (await (await phone.connect()).heard()).envelopes.map(({ encryptedPayload }) => encryptedPayload);

  it("is kept for the new phone once the old one hands its history over, and not before", async () => {
    await send([old, "before"]);
    // Marks the message as read. The next test shows that a confirmed phone receives what the old
    // one left unread, and here that would add a second message to the result.
    await old.call("chat.ackMessages", { ids: [(await (await old.connect()).heard()).envelopes[0]!.id] });
    await old.call("account.getTransferUploadUrl", { switchId, size: 7 });
    // Since the hand-over began the new phone belongs to the list of devices, so a sender who
    // leaves it out is told that the list is stale. Before, the same kind of message was accepted.
    await expect(send([old, "without it"])).rejects.toThrow("E2EE_DEVICE_LIST_STALE");
    await send([old, "for the old one"], [next, "for the new one"]);
    // Its copy is stored but held back while the phone is pending, and appears below once the
    // approval has gone through.
    expect(await receivedBy(next)).toEqual([]);

    await old.call("account.approvePrimarySwitch", { switchId, transfer: null });
    expect(await receivedBy(next)).toEqual(["for the new one"]);
  });

  it.each([
    ["reaches the new phone of a user who proves who they are", "the PIN", ["unread"]],
    ["stays hidden from whoever has merely waited", "its wait", []],
  ])("%s, though the old phone has not read it", async (_, way, received) => {
    await send([old, "unread"]);
    // Both ways make the new phone primary. The PIN does so as confirmed, the wait as unconfirmed,
    // and the unread message follows the confirmed one alone.
    if (way === "the PIN") await next.call("account.confirmPrimarySwitchPin", { switchId, pin: "2468" });
    else await pass(DAY_MS);
    expect(await receivedBy(next)).toEqual(received);
  });

  it("can be sent again to a phone that has merely waited, but not what that phone has its own copy of", async () => {
    // The commitment doubles as the text, so sending the same word again counts as a repeat of the
    // same message.
    const sendAs = (frankingCommitment: string) =>
      hub.invoke("SendMessage", {
        conversationId,
        envelopeKind: "olm_message",
        payloads: [old, next].map((phone) => phone.payload(frankingCommitment)),
        frankingCommitment,
      });
    await sendAs("before");
    await old.call("account.getTransferUploadUrl", { switchId, size: 7 });
    await sendAs("meanwhile");
    // The hand-over of 7 bytes lapses after little more than five minutes, so it no longer holds
    // up the switch a day later.
    await pass(DAY_MS);
    for (const message of ["before", "meanwhile"]) await sendAs(message);
    // The copy of "meanwhile" was stored during the hand-over and comes first, and its repeat adds
    // nothing. The new phone had no copy of "before", so the repeat delivers it, behind the other.
    expect(await receivedBy(next)).toEqual(["meanwhile", "before"]);
  });
});

describe("a denial", () => {
  it("ends the session, and voids the password until a new one is set, also when it comes twice", async () => {
    const deny = () => old.call("account.cancelPrimarySwitch", { switchId });
    const denial = { type: "primarySwitchDenied", entry: { type: "entryPassword" } };
    expect(await deny()).toEqual(denial);
    expect(await fateOf(next)).toBe("denied");
    await expect(signIn(backend, "alice", "next")).rejects.toMatchObject({
      status: 403,
      error: "PASSWORD_REVOKED",
    });
    await old.call("account.changePassword", { newPassword: "battery staple", pin: "2468" });
    // The request was closed by the first denial, so this answer comes from its record. The
    // sign-in below proves that the new password was not voided along with the old one.
    expect(await deny()).toEqual(denial);
    await apiOf(backend)("auth.signIn", { login: "alice", password: "battery staple", deviceId: "next" });
  });

  it.each([
    [
      "withdraws and asks again as often as it may",
      async () => {
        const ask = async () => {
          // The id is looked up afresh each time, because every request gets its own.
          await next.call("account.cancelPrimarySwitch", { switchId: await switchIdSeenBy(next) });
          return refusalOf(next.call("account.requestPrimarySwitch"));
        };
        // Four requests pass and the fifth is refused. By then the phone has withdrawn its last
        // request, so the denial meets a phone that is not waiting.
        for (let turn = 0; turn < LIMIT; turn++) expect(await ask()).toBe("ok");
        expect(await ask()).toBe("PRIMARY_SWITCH_LIMIT_EXCEEDED");
        // The owner's new phone may still sign in.
        await signIn(backend, "alice", "own");
      },
      "denied",
    ],
    [
      "signs in again",
      async () => {
        // The variable is replaced so that the check below looks at the new session, not at the
        // one that this sign-in took over from.
        next = await signIn(backend, "alice", next.deviceId);
      },
      "denied",
    ],
    ["signs out", () => next.call("auth.logOut"), undefined],
  ])("reaches a phone that %s before the owner has answered", async (_, slipAway, fate) => {
    await slipAway();
    // Names the first request, whichever has followed it. The record of an ended request is kept
    // for a day, which gives the owner time to answer.
    expect(await old.call("account.cancelPrimarySwitch", { switchId })).toMatchObject({
      type: "primarySwitchDenied",
    });
    // A phone that has signed out has no session left to deny and shows no reason, but the
    // password it used is voided all the same.
    expect(await fateOf(next)).toBe(fate);
    expect(await refusalOf(signIn(backend, "alice", "next"))).toBe("PASSWORD_REVOKED");
  });

  it("of a second phone that came with the old password leaves the new one in force", async () => {
    const rival = await signIn(backend, "alice", "rival");
    const rivalId = await switchIdSeenBy(rival);
    await old.call("account.cancelPrimarySwitch", { switchId });
    // Falls between the two denials on purpose: the rival signed in before this change, so denying
    // it must not touch the password set here.
    await old.call("account.changePassword", { newPassword: "battery staple", pin: "2468" });
    await old.call("account.cancelPrimarySwitch", { switchId: rivalId });
    expect(await fateOf(rival)).toBe("denied");
    await apiOf(backend)("auth.signIn", { login: "alice", password: "battery staple", deviceId: "own" });
  });

  it("closes the provider through which the phone came", async () => {
    const call = apiOf(backend);
    const enter = (deviceId: string) =>
      call("auth.importExternalAuthorization", { provider: "yandex", credential: "vera", deviceId });
    // There is no account yet, so this first entry yields an authHash for signing up. The same
    // credential from another device later finds the account and opens a switch.
    const { authHash } = (await enter("own")) as { authHash: string };
    const vera = personOf(
      backend,
      await call("auth.signUpExternal", { authHash, userName: "veronica", deviceId: "own", ...CONSENTS }),
      "own",
    );
    await enter("stolen");
    expect(
      await vera.call("account.cancelPrimarySwitch", { switchId: await switchIdSeenBy(vera) }),
    ).toMatchObject({ entry: { type: "entryExternal", provider: "yandex" } });
    await expect(enter("stolen")).rejects.toMatchObject({ status: 403, error: "EXTERNAL_LOGIN_DISABLED" });
  });
});

it("nobody gets the account by keeping the owner's new phone from signing in", async () => {
  // Three sign-ins follow the one in beforeEach and use up the limit of four.
  for (let turn = 1; turn < LIMIT; turn++) next = await signIn(backend, "alice", next.deviceId);
  await backend.shiftClock(DAY_MS - HOUR_MS);
  // Even a refused sign-in restarts the wait. It would have ended at 24 hours, but now runs from
  // hour 23 to hour 47, so the phone is still pending at hour 25.
  expect(await refusalOf(signIn(backend, "alice", "own"))).toBe("PRIMARY_SWITCH_LIMIT_EXCEEDED");
  await backend.shiftClock(DAY_MS + HOUR_MS);
  expect(await fateOf(next)).toBe("pending");
});

describe("two new phones", () => {
  let rival: Person;
  beforeEach(async () => {
    rival = await signIn(backend, "alice", "rival");
  });

  it("win neither by waiting nor by the PIN, but by the number", async () => {
    // Both waits are over, yet neither phone wins. The PIN is refused as well while two phones
    // compete, and only the code sent to the number decides.
    await pass(DAY_MS);
    await expect(
      next.call("account.confirmPrimarySwitchPin", { switchId, pin: "2468" }),
    ).rejects.toMatchObject({ error: "PRIMARY_SWITCH_CONTESTED" });
    await bySms();
    expect(await fatesOf(old, next, rival)).toEqual(["replaced", "primary", "superseded"]);
  });

  it("do not hand the account to the one that has waited longest when the old one signs out", async () => {
    await old.call("auth.logOut");
    // The third phone claims the id of the old one without being it, and has to wait like the
    // others.
    expect(await fatesOf(next, rival, await enterAs(old.deviceId))).toEqual([
      "pending",
      "pending",
      "pending",
    ]);
    await pass(DAY_MS);
    await bySms();
    expect(await fatesOf(next, rival)).toEqual(["primary", "superseded"]);
  });

  it("let the old one back in after it has signed out", async () => {
    await old.call("auth.logOut");
    await expect(old.call("updates.getState")).rejects.toMatchObject({ error: "SESSION_REVOKED" });
    await backend.restart();
    // The same phone returns to its role although two others are waiting, and the backend still
    // knows it after a restart.
    old = await signIn(backend, "alice", old.deviceId);
    expect(await fatesOf(old, next, rival)).toEqual(["primary", "pending", "pending"]);
  });

  it("do not hand the account to the one that stays when the other steps back to recover it", async () => {
    // Both requests are overdue by now and are held back only because they contest each other.
    await backend.shiftClock(DAY_MS);
    await backend.control("session", { ...next.address, end: "" });
    // The rival is alone from hour 24, when its wait began anew and now lasts until hour 48.
    // Without that restart it would be primary at hour 25.
    await backend.shiftClock(DAY_MS + HOUR_MS);
    expect(await fateOf(rival)).toBe("pending");

    const call = apiOf(backend);
    const { authHash } = await call("auth.requestPasswordRecovery", { email: emailOf("alice") });
    const code = await backend.latestCode(emailOf("alice"));
    await call("auth.recoverPassword", {
      authHash,
      code,
      newPassword: "battery staple",
      pin: "2468",
      deviceId: "next",
    });
    // Recovery by e-mail settles the contest, so the request that stayed open loses to the phone
    // that stepped back.
    expect(await fateOf(rival)).toBe("superseded");
  });
});

it("pushes the news of a takeover to the user's contacts", async () => {
  // The setup registers the owner's two phones but not the contact's, which would get no push
  // without this.
  await takePushes(boris);
  await backend.control("peerSecurity", {
    userId: old.userId,
    event: "accountCompromised",
    level: "compromised",
  });
  expect(await backend.pushes(boris.deviceId)).toMatchObject([
    { data: { type: "peer_compromised", userId: old.userId } },
  ]);
});
