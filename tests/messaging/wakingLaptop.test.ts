import { expect, it } from "vitest";
import { DAY_MS } from "../../backend/core/time";
import {
  backendForMessengers,
  directChat,
  expectBodies,
  linkDevice,
  newUser,
  soon,
} from "../support/messengers";

const backend = backendForMessengers();

/** More than a phone can skip of one sender. */
const BODIES = Array.from({ length: 60 }, (_, n) => `message ${n}`);

/** Boris has a phone and a laptop, whose page is out of sight and whose line is cut. Alice writes to him meanwhile. */
async function setUp() {
  const [alice, boris] = [await newUser(backend, "alice"), await newUser(backend, "boris")];
  const clara = await newUser(backend, "clara");
  const [chat, otherChat] = [await directChat(alice, boris), await directChat(clara, boris)];
  const laptop = await linkDevice(backend, boris);
  laptop.app.testPlatform.appState.set("background");
  await laptop.goOffline();
  await Promise.all(BODIES.map((body) => alice.write(chat, body)));
  await expectBodies(chat, BODIES, boris);

  /** Its last push is Clara's, so by then it has told of all that it tells of. */
  async function wake() {
    await clara.write(otherChat, "Good morning");
    laptop.goOnline();
    const { shown } = laptop.app.testPlatform.notifications;
    await soon(() => expect([...shown.keys()]).toContain(`chat-${otherChat}`));
    return [...shown.values()].map(({ body }) => body);
  }
  return { alice, boris, laptop, chat, wake };
}

it("a laptop that wakes is quiet about what was read on the phone, and needs no author to read it", async () => {
  const { alice, boris, laptop, chat, wake } = await setUp();
  const { sentAt } = await boris.find(chat, "message 59");
  boris.app.advanceReadUpTo(chat, sentAt);
  await soon(() => expect(alice.conversation(chat)?.peerReadUpTo).toBe(sentAt));
  alice.kill();
  expect(await wake()).toEqual(["Good morning"]);
  await expectBodies(chat, BODIES, laptop);
});

it("a chat that was deleted on the phone is gone from a laptop that wakes, and so is its notification", async () => {
  const { boris, laptop, chat, wake } = await setUp();
  await boris.app.chatActions.deleteChat(chat, "forMe");
  expect(await wake()).toEqual(["Good morning"]);
  await soon(() => expect(laptop.conversation(chat)).toBeUndefined());
});

it("a laptop that wakes after days needs no author to read what was written meanwhile", async () => {
  const { alice, laptop, chat, wake } = await setUp();
  await backend.shiftClock(13 * DAY_MS);
  await alice.write(chat, "Still asleep?");
  alice.kill();
  await wake();
  laptop.app.testPlatform.appState.set("active");
  await expectBodies(chat, [...BODIES, "Still asleep?"], laptop);
});
