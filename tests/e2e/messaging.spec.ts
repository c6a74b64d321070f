/*
 * Lets two people in separate browsers write to each other through the test backend while a
 * connection is cut and a tab closed. Sent texts collect in one shared list, which both sides'
 * stored messages must equal in order, so calls to say have to be awaited one by one.
 */
import { expect, test } from "./fixture";
import {
  directChat,
  type Messenger,
  newMessenger,
  openMessenger,
  storedBodies,
  write,
} from "./steps/messaging";

test("two browsers exchange text across a cut and a closed tab, and the wire never shows it", async ({
  page,
  newPhone,
  backend,
}) => {
  test.slow();
  const frames: string[] = [];
  // Attached before the app opens, so that the first socket is caught too. Only Anna's page is
  // listened to.
  page.on("websocket", (socket) => {
    socket.on("framesent", ({ payload }) => frames.push(String(payload)));
    socket.on("framereceived", ({ payload }) => frames.push(String(payload)));
  });
  const borisPage = await newPhone();
  const [anna, boris] = await Promise.all([
    newMessenger(page, backend, "Anna"),
    newMessenger(borisPage, backend, "Boris"),
  ]);
  const chat = await directChat(anna, boris);
  const said: string[] = [];
  async function say(writer: Messenger, ...bodies: string[]) {
    await write(writer, chat, bodies);
    said.push(...bodies);
  }
  const expectAllAt = (reader: Messenger) =>
    expect.poll(() => storedBodies(reader, chat), { timeout: 60_000 }).toEqual(said);

  await say(anna, "secret: привет 👋");
  await expectAllAt(boris);
  await say(boris, "secret: hello");
  await expectAllAt(anna);

  await backend.cutHub({ userId: await boris.evaluate((app) => app.myUserId()) });
  await say(anna, "secret: after the cut");
  await expectAllAt(boris);

  // More than a batch waits for him, and his sessions and history come back from the browser's storage.
  await borisPage.goto("about:blank");
  await say(anna, ...Array.from({ length: 60 }, (_, n) => `secret: ${n}`));
  const borisAgain = await openMessenger(borisPage);
  await expectAllAt(borisAgain);
  await say(borisAgain, "secret: read it all");
  await expectAllAt(anna);

  // Without this count the next check could pass on an empty recording.
  expect(frames.filter((frame) => frame.includes("olm_message")).length).toBeGreaterThan(60);
  expect(frames.filter((frame) => frame.includes("secret:"))).toEqual([]);
});
