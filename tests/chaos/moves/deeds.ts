/*
 * Draws one of Anna's deeds by weighted lot and runs it against a time limit while trouble may
 * strike her devices. Once the deed is over the trouble ends, and the world is put in order: a
 * signed-out phone is started anew, a recovery key is written down where needed, and messages
 * found on the phone are owed again. The story receives the deed and what the phone and the saved
 * versions then hold, so a run can be read back.
 */
import { MINUTE_MS, pause, sleepADay } from "../../story/clock";
import { backsUp, deletesBackup, looksAtKey, replacesKey, restoresFromList } from "./backups";
import { losesPhone, moves, roleOn, signsOutAndIn, withdraws } from "./phones";
import { changesPin, removesPin, resetsPin } from "./pin";
import { linksTablet, unlinksTablet } from "./tablet";
import { messagesOn, savedVersions, type World } from "./world";
import { hears, writes } from "./writing";

async function sleeps({ phone, random }: World): Promise<void> {
  sleepADay();
  if (random.chance(0.5)) await phone.start();
  else {
    // Without a restart she leaves the open app and comes back to it, which takes both changes in
    // this order.
    phone.app.testPlatform.appState.set("background");
    phone.app.testPlatform.appState.set("active");
  }
  await pause(5000);
}

/** Two waits of a minute before and after a restart, a few times over. */
const LONGEST_DEED_MS = 20 * MINUTE_MS;

type Deed = (world: World) => Promise<unknown>;

const DEEDS: Record<string, [weight: number, deed: Deed]> = {
  writes: [8, writes],
  "hears from Boris": [6, (world) => hears(world)],
  "sleeps until the next day": [6, sleeps],
  "backs up": [3, backsUp],
  "restores the newest version": [1, (world) => restoresFromList(world, 0)],
  "restores an older version": [1, (world) => restoresFromList(world, 1)],
  "deletes the newest version": [1, deletesBackup],
  "sets or changes the PIN": [2, changesPin],
  "removes the PIN": [1, (world) => removesPin(world, false)],
  "has forgotten the PIN": [1, (world) => removesPin(world, true)],
  "resets the PIN by mail": [1, resetsPin],
  "looks at the recovery key": [1, looksAtKey],
  "replaces the recovery key": [1, replacesKey],
  "moves with the chats": [4, (world) => moves(world, true)],
  "moves without the chats": [3, (world) => moves(world, false)],
  "begins to move and withdraws": [1, withdraws],
  "loses the phone": [2, (world) => losesPhone(world)],
  "signs out and in": [1, (world) => signsOutAndIn(world, false)],
  "wipes the phone and signs in": [1, (world) => signsOutAndIn(world, true)],
  "links the tablet": [2, linksTablet],
  "unlinks the tablet": [1, unlinksTablet],
};

/**
 * A name is repeated as often as its weight says. The weights add up to 48, so "writes" holds 8 of
 * 48 lots. A new weight or a new order changes which deed a given draw means.
 */
const LOTS = Object.entries(DEEDS).flatMap(([name, [weight]]) => Array<string>(weight).fill(name));

/** Does something, during which something may go wrong. Gives its name. */
export async function doSomething(world: World): Promise<string> {
  const { random, phones, tablet, story } = world;
  const name = random.pick(LOTS);
  story.push(`Anna ${name} (${world.phone.label}, ${new Date().toISOString().slice(5, 16)})`);
  const [, deed] = DEEDS[name]!;
  for (const device of [...phones, tablet]) if (random.chance(0.4)) device.beginTrouble(random);
  const isTooLong = pause(LONGEST_DEED_MS).then(() => {
    throw new Error("it never ends");
  });
  try {
    await Promise.race([deed(world), isTooLong]);
  } finally {
    isTooLong.catch(() => undefined);
    // This comes before the reckoning below, so that the restart, the look at the key and the
    // fetch of the versions are not hit as well.
    for (const device of [...phones, tablet]) device.endTrouble();
  }
  // An app that could not read its session shows the sign-in form until it is started anew.
  if (roleOn(world.phone) === "signed out") await world.phone.start();
  if (world.hasTwoClouds || world.phone.app.useBackupStore.getState().hasNewRecoveryKey)
    await looksAtKey(world);
  const there = await messagesOn(world.phone);
  // A message that is back on the phone may not be lost again: with 1 and 2 given up and 2 on the
  // phone, only 1 stays given up.
  for (const message of there) world.givenUp.delete(message);
  const versions = await savedVersions(world);
  const lists = [there, ...versions].map((set) => `[${[...set].join(" ")}]`).join(" ");
  story.push(`    has ${lists}; given up: [${[...world.givenUp].join(" ")}]`);
  return name;
}
