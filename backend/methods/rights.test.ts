/*
 * Runs the methods of the table against callers who lack a right and compares the refusals by
 * name. Before each test a group is made by alice with boris as a plain member, and one input is
 * built that suits many methods. The tests then call as nobody, as a stranger, as boris and as a
 * second device of alice.
 */
import { beforeEach, expect, it } from "vitest";
import {
  addTablet,
  apiOf,
  backendPerTest,
  befriend,
  type Person,
  signUp,
} from "../../tests/support/wireClient";
import { SECOND_MS } from "../core/time";
import { isMethodName, methods } from "./table";

// These go through the whole table, so a new method is tried without anybody thinking of it.

const backend = backendPerTest({ guards: { pinPauseMs: 30 * SECOND_MS } });
const NAMES = Object.keys(methods).filter(isMethodName);
/**
 * The lookahead keeps auth.logOut and auth.resetAuthorizations out of the open methods, so these
 * are expected to ask for a session.
 */
const OPEN = /^(auth\.(?!logOut|resetAuthorizations)|help\.|langpack\.|account\.checkUsername)/;
/** Those that name a blob in place of a chat are tried beside the media. */
const WITHOUT_CHAT =
  /^chat\.(getConversations|resolveDirect|ackMessages|createGroup|importInvite|getMediaUrl|(forward|delete)Media)$/;

let alice: Person;
let boris: Person;
/** Fits the input of every chat method at once. */
let input: Record<string, unknown>;

beforeEach(async () => {
  [alice, boris] = await Promise.all([signUp(backend, "alice"), signUp(backend, "boris")]);
  await befriend(alice, boris);
  const group = { randomId: "r", title: "ours", userIds: [boris.asInput] };
  const { conversationId } = await alice.call("chat.createGroup", group);
  // The later userIds replaces the one spread from group, so the input names alice and not boris.
  input = {
    ...group,
    conversationId,
    id: conversationId,
    userId: alice.asInput,
    userIds: [alice.asInput],
    size: 1,
    sizeFull: 1,
    sizeSmall: 1,
    avatarId: "l_a",
    role: "member",
    revoke: true,
    pinned: true,
    style: "fire",
    hidden: true,
    scope: "all",
    target: { senderId: alice.userId, msgId: "m" },
    maxDate: "2030-01-01T00:00:00.000Z",
  };
});

/** The code of each method's refusal, or "ok". */
async function outcomes(call: Person["call"], names: typeof NAMES) {
  const codes: Record<string, string> = {};
  for (const name of names) {
    // One input goes to methods of many types, hence the cast. A refusal becomes its code and does
    // not reject, so the loop goes on to the next name.
    codes[name] = await call(name, input as never).then(
      () => "ok",
      ({ error }) => error,
    );
  }
  return codes;
}

/**
 * Builds the expected map with the same code for each name, so a failed comparison shows which
 * methods differ.
 */
const each = (names: string[], code: string) => Object.fromEntries(names.map((name) => [name, code]));

it("asks for a session everywhere but on the way to one", async () => {
  const names = NAMES.filter((name) => !OPEN.test(name));
  expect(await outcomes(apiOf(backend), names)).toEqual(each(names, "UNAUTHORIZED"));
});

it("lets a stranger do nothing with a chat", async () => {
  const mallory = await signUp(backend, "mallory");
  const names = NAMES.filter((name) => name.startsWith("chat.") && !WITHOUT_CHAT.test(name));
  expect(await outcomes(mallory.call, names)).toEqual(each(names, "CHAT_NOT_PARTICIPANT"));
});

it("leaves the running of a group to its admins", async () => {
  const managing =
    /^chat\.(.*(Participant(s|Role)|Title|Avatar|PinnedMessage|StreakStyle)|(export|reset)Invite|deleteConversation)$/;
  // The pattern may also match methods that only read; those with GET are left out.
  const names = NAMES.filter((name) => managing.test(name) && methods[name].verb === "POST");
  expect(await outcomes(boris.call, names)).toEqual(each(names, "CHAT_NOT_ADMIN"));
});

it("lets a stolen tablet use up none of the tries of the PIN", async () => {
  await alice.call("account.setPin", { pin: "2468" });
  const tablet = await addTablet(backend, alice);
  // The real PIN is 2468, so 0000 is wrong under both names that methods use for it.
  Object.assign(input, { pin: "0000", currentPin: "0000", newPassword: "battery staple" });
  // The outcomes are dropped on purpose: what matters is the effect these calls leave on the PIN's
  // tries.
  await outcomes(
    tablet.call,
    NAMES.filter((name) => !name.startsWith("auth.")),
  );

  // The catch turns a refusal into a value. If the PIN were accepted, the answer would fail the
  // match below.
  const wrongTry = () => alice.call("account.checkPin", { pin: "0000" }).catch((refusal) => refusal);
  // Two wrong tries in a row must bring no wait. Had the tablet's tries been counted as well, a
  // retryAfter above 0 could show up here.
  expect(await wrongTry()).toMatchObject({ error: "ACCOUNT_PIN_INVALID", retryAfter: 0 });
  expect(await wrongTry()).toMatchObject({ error: "ACCOUNT_PIN_INVALID", retryAfter: 0 });
});
