/*
 * Checks that the repeat of a request whose answer was lost does not override a newer decision.
 * Each test lets a change reach the server while its answer is dropped, makes a later change
 * before the first is settled, and then asks the server what holds. The later change comes from
 * the same user in the table of cases, and from another member in the last test.
 */
import { expect, it, vi } from "vitest";
import type { MethodName } from "../../src/wire/api";
import { backendForMessengers, groupChat, type Messenger, newUser, soon } from "../support/messengers";

// A change whose answer was lost is asked for once more. By then it may no longer be wanted.

const backend = backendForMessengers();

/** The phone's next such call arrives, and its answer does not. Completes when the call goes out. */
function loseAnswer({ app }: Messenger, method: MethodName): Promise<void> {
  return new Promise((goesOut) => {
    let isLost = false;
    // Other calls pass, and so does the repeat of this one, since isLost lets only the first be
    // lost. The request itself still takes effect on the server.
    app.testPlatform.failCalls((call) => {
      if (isLost || call !== `server /api/${method}`) return undefined;
      isLost = true;
      goesOut();
      return "unanswered";
    });
  });
}

async function setUp() {
  const [anna, boris] = [await newUser(backend, "annushka"), await newUser(backend, "borislav")];
  return { anna, boris, chat: await groupChat(anna, boris) };
}

/**
 * One shape serves for the change, for what takes it back and for reading the outcome, so that a
 * case can be written as a row of functions.
 */
type Act = (
  anna: Messenger["app"],
  boris: { userId: string; name: string },
  chat: string,
) => Promise<unknown>;

const onServer = async ({ apiTransport }: Messenger["app"], id: string) =>
  (await apiTransport.get("/api/chat.getConversation", { params: { id } })).data;

// Each outcome is read from the server and not from the phone's own state. In the first case a
// chat that is not in the list would give undefined, which does not equal null, so it cannot pass
// as unmuted. In the second, 2 stands for Anna and Boris.
it.each<[string, MethodName, Act, Act, Act, unknown]>([
  [
    "a chat that was muted and unmuted is not muted again",
    "chat.updateNotifySettings",
    ({ chatActions }, _, chat) => chatActions.setMute(chat, "forever"),
    ({ chatActions }, _, chat) => chatActions.setMute(chat, null),
    async ({ apiTransport }, _, chat) =>
      (await apiTransport.get("/api/chat.getConversations")).data.conversations.find(({ id }) => id === chat)
        ?.muteUntil,
    null,
  ],
  [
    "a member who was removed by mistake and added back stays",
    "chat.deleteParticipants",
    ({ groupActions }, boris, chat) => groupActions.removeMember(chat, boris),
    ({ groupActions }, boris, chat) => groupActions.addMembers(chat, [boris]),
    async (app, _, chat) => (await onServer(app, chat)).participants.length,
    2,
  ],
  [
    "somebody who was unblocked by mistake stays blocked",
    "contacts.unblock",
    ({ contactActions }, { userId }) => contactActions.unblock(userId),
    ({ contactActions }, { userId }) => contactActions.block(userId),
    async ({ apiTransport }) =>
      (await apiTransport.get("/api/contacts.getBlocked", { params: { limit: 9 } })).data.users.length,
    1,
  ],
  [
    "whoever hides from everybody after all stays hidden",
    "account.setPrivacy",
    ({ apiTransport }) => apiTransport.postUntilAnswered("/api/account.setPrivacy", { lastSeen: "contacts" }),
    ({ apiTransport }) => apiTransport.postUntilAnswered("/api/account.setPrivacy", { lastSeen: "nobody" }),
    async ({ apiTransport }) => (await apiTransport.get("/api/account.getPrivacy")).data.lastSeen,
    "nobody",
  ],
])("%s, though the first answer was lost", async (_, method, change, takeBack, outcome, wanted) => {
  const { anna, boris, chat } = await setUp();
  const named = { userId: boris.userId, name: boris.userName };
  // Must be armed before the change begins, or its first call would get its answer.
  const isOut = loseAnswer(anna, method);
  // Not awaited yet: it is to be still waiting for its repeat when the second change is made.
  const changed = change(anna.app, named, chat);
  await isOut;
  await takeBack(anna.app, named, chat);
  // The first change must also complete without an error, although its repeat is no longer wanted.
  await changed;
  expect(await outcome(anna.app, named, chat)).toEqual(wanted);
});

it("a phone that slept before the answer came does not undo what others have changed meanwhile", async () => {
  const { anna, boris, chat } = await setUp();
  // Boris gets the role first because he is to rename the group himself further down.
  await anna.app.groupActions.setMemberRole(chat, { userId: boris.userId, name: boris.userName }, "admin");
  const isOut = loseAnswer(anna, "chat.updateTitle");
  // The second waits for the first.
  const renamed = Promise.allSettled(
    ["Old", "Older"].map((title) => anna.app.groupActions.rename(chat, title)),
  );
  await isOut;
  const { now } = Date;
  // Moves the clock 150 s ahead while the first rename still has no answer, as if the phone had
  // slept. The real now is kept beforehand, as the mock would otherwise call itself.
  vi.spyOn(Date, "now").mockImplementation(() => now() + 150_000);

  // Boris has to see "Old" first, so that his "New" is certainly the later change.
  await soon(() => expect(boris.conversation(chat)?.title).toBe("Old"));
  await boris.app.groupActions.rename(chat, "New");
  // "Older" never got its turn and must be given up together with the first, or it would replace
  // "New".
  expect(await renamed).toMatchObject(Array(2).fill({ status: "rejected" }));
  expect((await onServer(anna.app, chat)).title).toBe("New");
});
