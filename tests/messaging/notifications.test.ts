/*
 * Checks which notifications a phone shows, read from the test platform's map of shown ones: a
 * message that reaches an app in the background, and contact requests until they are answered.
 */
import { expect, it } from "vitest";
import { backendForMessengers, directChat, newUser, soon } from "../support/messengers";
import { signUp } from "../support/wireClient";

const backend = backendForMessengers();

it("tells of a message that the hub still brings after the user has left, and its push only later", async () => {
  const alice = await newUser(backend, "alice");
  const boris = await newUser(backend, "boris");
  const chat = await directChat(alice, boris);

  boris.app.testPlatform.appState.set("background");
  await alice.write(chat, "Are you there?");
  await soon(async () => expect(await boris.bodies(chat)).toEqual(["Are you there?"]));
  // Pushes wait for their handler.
  boris.app.setUpPushHandlers();
  const { shown } = boris.app.testPlatform.notifications;
  await soon(() =>
    expect(shown.get(`chat-${chat}`)).toMatchObject({ title: "alice", body: "Are you there?" }),
  );
});

it("tells of a contact request until it is answered, in whatever way", async () => {
  const { app, userId } = await newUser(backend, "boris");
  const names = ["accepted", "declined", "blocked", "invited", "unanswered"];
  const askers = await Promise.all(names.map((name) => signUp(backend, name)));
  for (const { call } of askers) await call("contacts.addContact", { id: { type: "inputUser", userId } });
  // Computed anew on each call, as the shown notifications change while soon waits.
  const told = () =>
    new Set([...app.testPlatform.notifications.shown.values()].map(({ data }) => data.peerName));
  await soon(() => expect(told()).toEqual(new Set(names)));

  const { accept, reject, block, invite } = app.contactActions;
  // The answers pair up with the askers by index: "accepted" is accepted and so on. The fifth gets
  // none and must be the only one left.
  for (const [index, answer] of [accept, reject, block, invite].entries())
    await answer(askers[index]?.userId ?? "");
  await soon(() => expect(told()).toEqual(new Set(["unanswered"])));
});
