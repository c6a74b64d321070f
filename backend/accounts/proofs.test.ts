/*
 * Checks what a signed-in user must show before changing the password or deleting the account: a
 * mailed code, or the PIN once one is set. The helpers ask for a code, read it from the mailbox
 * and turn each call's outcome into a string, so that a row of attempts can be compared with a row
 * of answers. Order matters in those rows, because one attempt can use up what the next one needs.
 */
import { beforeEach, expect, it } from "vitest";
import {
  addTablet,
  apiOf,
  backendPerTest,
  befriend,
  emailOf,
  type Person,
  signUp,
} from "../../tests/support/wireClient";

const backend = backendPerTest();
let alice: Person;

beforeEach(async () => {
  alice = await signUp(backend, "alice");
});

const refusalOf = (call: Promise<unknown>) => call.then(() => "ok").catch(({ error }) => error);
const change = (proof: object, newPassword = "battery staple") =>
  refusalOf(alice.call("account.changePassword", { newPassword, ...proof }));

/**
 * `purpose` completes the name of the call, and a code serves only the purpose it was asked for.
 */
async function mailedProof(who: Person, purpose: "PasswordChange" | "DeleteAccount") {
  const { authHash } = await who.call(`account.request${purpose}Code`);
  return { authHash, code: await backend.latestCode(emailOf(who.userName)) };
}

it("changes the password once for the account's own code, which a check or a bad password does not use up", async () => {
  const foreign = await mailedProof(await signUp(backend, "mallory"), "PasswordChange");
  const forDeletion = await mailedProof(alice, "DeleteAccount");
  const own = await mailedProof(alice, "PasswordChange");
  await alice.call("account.checkPasswordChangeProof", own);

  // The auth hash is made from the purpose and the account's id, so neither of the first two fits.
  // With no PIN set, a PIN alone counts as a missing code.
  expect([await change(foreign), await change(forDeletion), await change({ pin: "1234" })]).toEqual([
    "AUTH_HASH_INVALID",
    "AUTH_HASH_INVALID",
    "INPUT_INVALID",
  ]);
  expect(await change(own, "short")).toBe("PASSWORD_TOO_SHORT");
  const passwords = ["battery staple", "another staple"];
  // Either call may win the code, so the answers are sorted for the comparison and the winner is
  // looked up by its index.
  const answers = await Promise.all(passwords.map((password) => change(own, password)));
  expect([...answers].sort()).toEqual(["AUTH_HASH_INVALID", "ok"]);
  const password = String(passwords[answers.indexOf("ok")]);
  // Signing in shows that the password stored is the one whose call was answered with "ok".
  await apiOf(backend)("auth.signIn", { login: "alice", password, deviceId: alice.deviceId });
});

it("confirms a new password to a phone that sends it again, and tells the holder of its code no other", async () => {
  const proof = await mailedProof(alice, "PasswordChange");
  // The second try matches the password in force and is confirmed. The third does not, which makes
  // the backend forget the code's digest, so the fourth fails although its password is right.
  const tries = ["battery staple", "battery staple", "another guess", "battery staple"];
  const answers = [];
  for (const password of tries) answers.push(await change(proof, password));
  expect(answers).toEqual(["ok", "ok", "AUTH_HASH_INVALID", "AUTH_HASH_INVALID"]);
});

it("takes only the PIN where one is set, and nothing for the reviewers' account", async () => {
  const code = await mailedProof(alice, "PasswordChange");
  await alice.call("account.setPin", { pin: "1234" });
  // The code was mailed before the PIN was set, but from then on it is not looked at, and the
  // answer asks for the PIN.
  expect([await change(code), await change({ pin: "0000" }), await change({ pin: "1234" })]).toEqual([
    "ACCOUNT_PIN_REQUIRED",
    "ACCOUNT_PIN_INVALID",
    "ok",
  ]);
  await backend.control("user", { userId: alice.userId, role: "Review" });
  expect(await change({ pin: "1234" })).toBe("ACCOUNT_CREDENTIALS_LOCKED");
});

it("deletes an account: its devices are told to wipe, its name is free, and its group gets a new admin", async () => {
  const [boris, tablet] = [await signUp(backend, "boris"), await addTablet(backend, alice)];
  await befriend(alice, boris);
  await alice.call("chat.createGroup", { randomId: "r", title: "ours", userIds: [boris.asInput] });
  await boris.news();
  const proof = await mailedProof(alice, "DeleteAccount");
  // The proof is good, but the tablet is not the primary device. The refusal leaves the code
  // usable for the call below.
  expect(await refusalOf(tablet.call("account.deleteAccount", proof))).toBe("DEVICE_NOT_PRIMARY");
  await alice.call("account.deleteAccount", proof);
  // What is checked from here on must have outlived the restart.
  await backend.restart();

  for (const device of [alice, tablet]) {
    await expect(device.call("account.getPin")).rejects.toMatchObject({
      status: 403,
      reason: "account_deleted",
    });
  }
  // The order is checked too: Boris is promoted before Alice leaves, so the group is not seen
  // without an admin.
  expect(await boris.news()).toMatchObject([
    { type: "updateUser", user: { id: alice.userId, isDeleted: true, displayName: "", userName: "" } },
    { userId: boris.userId, action: { type: "promoted" } },
    { userId: alice.userId, action: { type: "accountDeleted" } },
    { type: "updateContact", action: { type: "deleted" } },
  ]);
  expect(await refusalOf(boris.call("contacts.addContact", { id: alice.asInput }))).toBe("USER_NOT_FOUND");
  // The name is free, but it comes with a new id, so nothing that points to the old user leads to
  // the new one.
  expect((await signUp(backend, "alice")).userId).not.toBe(alice.userId);
});
