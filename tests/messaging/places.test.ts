import { expect, it, onTestFinished } from "vitest";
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
  const folders = places.map(({ msgId }) => `${boris.app.cacheDir}/locsnap/${chat}/${alice.userId}/${msgId}`);
  for (const folder of folders) await boris.app.mkdir(folder);
  const expectLeft = (...left: boolean[]) =>
    soon(async () => expect(await Promise.all(folders.map(boris.app.exists))).toEqual(left));

  await alice.app.sendDeleteMessage(chat, boris.userId, places[0]!);
  await expectLeft(false, true);
  await boris.app.chatWriter.clearHistory(chat);
  await expectLeft(false, false);
});

/** Gives the modules of the phone that was started last. */
async function liveLocationOf({ app }: Messenger) {
  onTestFinished(app.startForegroundChecks());
  return {
    ...(await import("../../src/location/live/liveSharing")),
    ...(await import("../../src/location/live/liveLocationApi")),
  };
}

it.each([
  ["once the phone is online again", false],
  ["after a restart of the app", true],
])("a live location that was stopped offline ends for the others %s", async (_, restarts) => {
  const boris = await newUser(backend, "boris");
  let alice = await newUser(backend, "alice");
  const chat = await directChat(alice, boris);
  let live = await liveLocationOf(alice);
  await live.shareLiveLocation(chat, boris.userId, 30);
  await alice.goOffline();
  await live.stopLiveLocation(chat);

  if (restarts) {
    alice = await relaunch(backend, alice);
    live = await liveLocationOf(alice);
  } else alice.goOnline();
  await soon(async () => expect(await live.liveLocationApi.getStates(chat)).toEqual({ session: null }));
});
