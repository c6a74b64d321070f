import { expect, it } from "vitest";
import { backendForMessengers, directChat, newUser, soon } from "../support/messengers";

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
