/*
 * Runs the messengers of two users against one shared backend and checks what has to vanish or end
 * together with a message, a history or a chat: cached place folders, notifications and live
 * locations. Each test signs up its own alice and boris and opens a direct chat, so tests on the
 * same backend do not meet in one conversation. Effects that travel between devices are polled
 * with `soon`. The last group makes calls fail on purpose, to see what becomes of a share whose
 * outcome the phone does not know.
 */
import { describe, expect, it, onTestFinished } from "vitest";
import {
  backendForMessengers,
  directChat,
  type Messenger,
  newUser,
  relaunch,
  soon,
} from "../support/messengers";

const backend = backendForMessengers();

it("takes the picture of a place off the device with its message, and all of them with the history", async () => {
  const alice = await newUser(backend, "alice");
  const boris = await newUser(backend, "boris");
  const chat = await directChat(alice, boris);
  for (const lat of [1, 2]) await alice.app.sendLocationMessage(chat, boris.userId, { lat, lon: 0 });
  await soon(async () => expect(await boris.messages(chat)).toHaveLength(2));

  const places = await alice.messages(chat);
  // The test makes these folders itself in Boris's cache. They follow the order of Alice's
  // messages, so the first one belongs to `places[0]`, the message deleted below.
  const folders = places.map(({ msgId }) => `${boris.app.cacheDir}/locsnap/${chat}/${alice.userId}/${msgId}`);
  for (const folder of folders) await boris.app.mkdir(folder);
  // The values stand in the order of `folders`: `expectLeft(false, true)` waits until the first
  // folder is gone and the second still exists.
  const expectLeft = (...left: boolean[]) =>
    soon(async () => expect(await Promise.all(folders.map(boris.app.exists))).toEqual(left));

  await alice.app.sendDeleteMessage(chat, boris.userId, places[0]!);
  await expectLeft(false, true);
  await boris.app.chatWriter.clearHistory(chat);
  await expectLeft(false, false);
});

it("ends what a deleted chat has left running: a live position and a notification", async () => {
  const alice = await newUser(backend, "alice");
  const boris = await newUser(backend, "boris");
  const chat = await directChat(alice, boris);
  await alice.app.shareLiveLocation(chat, boris.userId, 30);
  await alice.app.displayChatNotification(chat, "boris", "New message");

  await alice.app.chatActions.deleteChat(chat, "forMe");
  await soon(async () => expect(await alice.app.myLiveShares()).toEqual({}));
  // Boris asks through his own API, so a change in Alice's local state alone would not pass.
  await soon(async () => expect((await boris.app.liveLocationApi.getStates(chat)).session).toBeNull());
  expect(alice.app.testPlatform.notifications.shown.has(`chat-${chat}`)).toBe(false);
});

it("withdraws a notification with the message that it quotes, and no other", async () => {
  const alice = await newUser(backend, "alice");
  const boris = await newUser(backend, "boris");
  const chat = await directChat(alice, boris);
  const shown = () => boris.app.testPlatform.notifications.shown.get(`chat-${chat}`)?.body;
  for (const body of ["keep", "regret"]) await alice.write(chat, body);
  const { serverId: messageId } = await boris.find(chat, "regret");
  await boris.app.displayChatNotification(chat, "alice", "regret", { messageId });

  await alice.deleteForAll(chat, "keep");
  // Boris must have lost "keep" before the notification is looked at. Otherwise the next check
  // could pass merely because the deletion had not reached him yet.
  await soon(async () => expect(await boris.bodies(chat)).not.toContain("keep"));
  expect(shown()).toBe("regret");
  await alice.deleteForAll(chat, "regret");
  await soon(() => expect(shown()).toBeUndefined());
});

it.each([
  ["once the phone is online again", false],
  ["after a restart of the app", true],
])("a live location that was stopped offline ends for the others %s", async (_, restarts) => {
  const boris = await newUser(backend, "boris");
  let alice = await newUser(backend, "alice");
  const chat = await directChat(alice, boris);
  onTestFinished(alice.app.startForegroundChecks());
  await alice.app.shareLiveLocation(chat, boris.userId, 30);
  // Going offline comes before the stop, so the server cannot hear of it at that moment and the
  // phone has to tell it later.
  await alice.goOffline();
  await alice.app.stopLiveLocation(chat);

  if (restarts) {
    // The relaunched app is a new messenger, so its foreground checks have to be started anew,
    // while the other case goes on with those already running.
    alice = await relaunch(backend, alice);
    onTestFinished(alice.app.startForegroundChecks());
  } else alice.goOnline();
  await soon(async () => expect(await alice.app.liveLocationApi.getStates(chat)).toEqual({ session: null }));
});

describe("a live location that got no answer", () => {
  const share = ({ app, conversation }: Messenger, chat: string) =>
    app.shareLiveLocation(chat, conversation(chat)?.peerUserId, 30);

  // Leaves Alice with a share that threw for want of an answer. `earlier` names those who share
  // beforehand, and `stop` decides whether a stop call made during the failure is refused too.
  async function shareUnanswered(earlier: string[] = [], stop?: "refused") {
    const [alice, boris] = [await newUser(backend, "alice"), await newUser(backend, "boris")];
    const chat = await directChat(alice, boris);
    // These shares have to go through, so they come before `failCalls`.
    for (const each of [alice, boris]) if (earlier.includes(each.userName)) await share(each, chat);
    await alice.app.useLiveLocationStore.getState().refresh(chat);
    alice.app.testPlatform.failCalls((call) => {
      if (call.endsWith("liveLocation.share")) return "unanswered";
      return call.endsWith("liveLocation.stop") ? stop : undefined;
    });
    await expect(share(alice, chat)).rejects.toThrow();
    // Lifts the failures, so that what the tests call afterwards reaches the server.
    alice.app.testPlatform.failCalls(() => undefined);
    return { alice, boris, chat };
  }

  // `it.each` spreads each row into arguments, hence the extra brackets: the row `[["alice"]]`
  // passes `["alice"]` as `earlier`.
  it.each([[[]], [["alice"]], [["boris"]]])("leaves those sharing who did before: %j", async (earlier) => {
    const { alice, boris, chat } = await shareUnanswered(earlier);
    const { session } = await boris.app.liveLocationApi.getStates(chat);
    // Without a session nobody passes the filter, which gives the empty list that the first case
    // expects.
    const sharing = [alice, boris].filter((each) =>
      session?.shares.some(({ userId }) => userId === each.userId),
    );
    expect(sharing.map(({ userName }) => userName)).toEqual(earlier);
  });

  it("is seen by the others at the second try, although the server has not heard of its end", async () => {
    // With the stop refused as well, the second share starts while the server still knows nothing
    // of an end to the first.
    const { alice, boris, chat } = await shareUnanswered([], "refused");
    await share(alice, chat);
    const here = { lat: 52.5, lon: 13.4, accuracy: 5 };
    await alice.app.testPlatform.location.event({ type: "position", ...here });
    await soon(async () =>
      expect(await boris.app.useLiveLocationStore.getState().refresh(chat)).toMatchObject({
        shares: [{ userId: alice.userId, snapshot: here }],
      }),
    );
  });
});
