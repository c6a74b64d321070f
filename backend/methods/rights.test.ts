import { beforeEach, expect, it } from "vitest";
import { apiOf, backendPerTest, befriend, type Person, signUp } from "../../tests/support/wireClient";
import { isMethodName, methods } from "./table";

// These go through the whole table, so a new method is tried without anybody thinking of it.

const backend = backendPerTest();
const NAMES = Object.keys(methods).filter(isMethodName);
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
    codes[name] = await call(name, input as never).then(
      () => "ok",
      ({ error }) => error,
    );
  }
  return codes;
}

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
  const names = NAMES.filter((name) => managing.test(name) && methods[name].verb === "POST");
  expect(await outcomes(boris.call, names)).toEqual(each(names, "CHAT_NOT_ADMIN"));
});
