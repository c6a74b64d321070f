/*
 * Measures how fast two phones exchange messages and how long a reader takes to catch up, first in
 * a direct chat and then in a group. Each case has a live phase and then a backlog that is written
 * while the reader is offline. The phases depend on each other: the live messages stay unread, so
 * the catch-up waits for the sum of both. The final comparison shows that nothing was lost,
 * doubled or reordered on the way.
 */
import { expect, it } from "vitest";
import { createAccount, generatePublishMaterial } from "../src/engine/e2ee/olm/accountSteps";
import { configureOlm, initOlm } from "../src/engine/e2ee/olm/olmBuild";
import { olmBuild } from "../src/platform/olm";
import {
  backendForMessengers,
  directChat,
  groupChat,
  type Messenger,
  newUser,
} from "../tests/support/messengers";
import { signUp } from "../tests/support/wireClient";
import { BACKLOG, reportRate, reportSeconds, sampleTexts, secondsOf } from "./messaging/figures";
import { pourOut } from "./messaging/pourOut";

// Both phones and the backend share one thread here, and the storage lies in memory: these are figures of
// the code's own cost. messaging.browser.ts adds the disk, and has an event loop of its own to watch.

const LIVE_MESSAGES = 1000;

const backend = backendForMessengers();

/** The other 48 have real keys, and are offline. */
async function groupOfFifty(founder: Messenger, reader: Messenger): Promise<string> {
  const chat = await groupChat(founder, reader);
  configureOlm(olmBuild);
  await initOlm();
  for (let n = 0; n < 48; n++) {
    const { userId, call } = await signUp(backend, `member${n}`);
    // The pickles are split off so that just the remaining fields are published. The account
    // itself is not kept, so these members never read anything.
    const { accountPickle, ...identity } = createAccount("");
    const { accountPickle: _, ...prekeys } = generatePublishMaterial("", accountPickle, 1);
    await call("e2ee.publishKeys", { ...identity, ...prekeys });
    await founder.app.contactActions.invite(userId);
    await call("contacts.acceptContact", { id: { type: "inputUser", userId: founder.userId } });
    await founder.app.groupActions.addMembers(chat, [{ userId, name: `member${n}` }]);
  }
  return chat;
}

/**
 * The count is the chat's total of unread messages, not the number of new ones. Flushing the
 * acknowledgements belongs to the wait, so callers time it as well.
 */
async function untilTaken(reader: Messenger, chat: string, count: number): Promise<void> {
  while (reader.conversation(chat)?.unreadCount !== count) await new Promise((done) => setTimeout(done, 5));
  await reader.app.flushAcks();
}

it.each([
  ["a direct chat", directChat],
  ["a group of 50", groupOfFifty],
])("messaging in %s", async (where, open) => {
  const [anna, boris] = [await newUser(backend, "annushka"), await newUser(backend, "borislav")];
  const chat = await open(anna, boris);
  const [live, backlog] = [sampleTexts(LIVE_MESSAGES), sampleTexts(BACKLOG)];

  const liveSeconds = await secondsOf(async () => {
    for (const body of live) await anna.write(chat, body);
    await untilTaken(boris, chat, LIVE_MESSAGES);
  });
  reportRate(`Node, messages in ${where}`, LIVE_MESSAGES, liveSeconds);

  await boris.goOffline();
  await pourOut(anna, chat, backlog);
  // The writer is stopped before the clock starts, so her app does no work during the catch-up.
  anna.kill();

  const seconds = await secondsOf(() => {
    boris.goOnline();
    // The 1,000 live messages are still unread, so the wait is for 1,000 + 10,000 = 11,000.
    return untilTaken(boris, chat, LIVE_MESSAGES + BACKLOG);
  });
  reportSeconds(`Node, catching up on ${BACKLOG} in ${where}`, seconds);
  expect(await boris.bodies(chat)).toEqual([...live, ...backlog]);
});
