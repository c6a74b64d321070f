/*
 * Checks the order in which changes leave the phone, by holding back the server's answers. Changes
 * are posted while an earlier one is unanswered, and the server's record of calls tells which of
 * them went out. The second test lets a sign-out and another sign-in happen during the wait.
 */
import { expect, it } from "vitest";
import { later, ok, refusal, scriptedPhone } from "../../../tests/support/scriptedPhone";
import type { ScriptedAnswer } from "../../platform/testing";

const boris = { type: "inputUser", userId: "boris" } as const;
const vera = { type: "inputUser", userId: "vera" } as const;

/** The first answer to the end of a block is held back. */
async function setUp() {
  const phone = await scriptedPhone();
  await phone.signIn();
  const answer = later<ScriptedAnswer>();
  // Only the first unblocking hangs on the held answer. Later ones succeed at once, so that Vera's
  // can get through while Boris's is open.
  phone.server.on("contacts.unblock", answer.promise, ok());
  return { ...phone, answer, post: phone.apiTransport.postUntilAnswered };
}

it("lets a change wait for the earlier ones of the same thing, and for no others", async () => {
  const { server, post, answer } = await setUp();
  server.on("account.deleteProfilePhoto", answer.promise);
  server.on("chat.updateTitle", answer.promise);
  const conversationId = "team";
  // The held answer will be a refusal, so the results are gathered without rejecting.
  const earlier = Promise.allSettled([
    post("/api/contacts.unblock", { id: boris }),
    post("/api/account.deleteProfilePhoto"),
    post("/api/chat.updateTitle", { conversationId, title: "Hikers" }),
  ]);
  // Each of these shares its thing with an earlier change: a list of one person counts as that
  // person, and deleting and updating the photo count as one setting.
  const next = [
    post("/api/contacts.deleteContacts", { id: [boris] }),
    post("/api/account.updateProfilePhoto", { avatarId: "new" }),
    post("/api/chat.addParticipants", { conversationId, userIds: [vera] }),
  ];
  // These finish while the first three are still open. If one of them had to wait, the test would
  // hang here.
  await Promise.all([
    post("/api/contacts.unblock", { id: vera }),
    post("/api/account.setMood", { moodId: null }),
    post("/api/phone.joinGroupCall", { callId: "c" }),
    post("/api/chat.forwardMedia", { blobId: "b", toConversationId: conversationId }),
  ]);
  const waiting = ["contacts.deleteContacts", "account.updateProfilePhoto", "chat.addParticipants"] as const;
  expect(waiting.flatMap(server.calls)).toEqual([]);

  // A refusal must free the queue just as a success does.
  answer.resolve(refusal(400, "NO"));
  expect(await earlier).toMatchObject(Array(3).fill({ status: "rejected" }));
  await Promise.all(next);
});

it("drops at the sign-out what still waits", async () => {
  const { server, post, answer, endStay, signIn } = await setUp();
  const outcome = Promise.allSettled([
    post("/api/contacts.unblock", { id: boris }),
    post("/api/contacts.block", { id: boris }),
  ]);
  // The first change has to be at the server before the sign-out, so that only the second is still
  // waiting.
  await expect.poll(() => server.calls("contacts.unblock")).toHaveLength(1);
  endStay();
  await signIn("vera");
  // The answer comes when Vera is signed in. The waiting block was Boris's and made in the earlier
  // stay, so it must not go out in hers.
  answer.resolve(ok());
  await outcome;
  expect(server.calls("contacts.block")).toEqual([]);
});
