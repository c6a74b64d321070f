import type { CloudKeyModule } from "../../../src/platform/cloudKey";
import { soon } from "../../story/clock";
import { becomeContacts, openChat, signUp, write } from "../../story/deeds";
import { type Device, must, newDevice } from "../../story/device";
import type { App } from "../../story/phone";
import { startTestBackend, type TestBackend, USERS_GUARDS } from "../../support/backend";
import { type SeededRandom, seededRandom } from "../../support/seededRandom";
import { newOwnDevice, type OwnDevice } from "./device";

const CHAT = "Boris";

/** Anna, who moves between her phones, and Boris, to whom she writes. */
export interface World {
  random: SeededRandom;
  backend: TestBackend;
  story: string[];
  phones: OwnDevice[];
  /** Anna buys it in the end. */
  unusedPhone: OwnDevice;
  tablet: OwnDevice;
  boris: Device;
  /** The phone on which Anna uses her account. */
  phone: OwnDevice;
  pin?: string;
  /** The recovery keys that Anna has written down, the newest first. */
  writtenKeys: string[];
  /** What was on each of her phones when she left it. */
  left: Map<OwnDevice, Set<string>>;
  /** What she did not want on a phone, of which that phone does not ask again. */
  declined: Map<OwnDevice, string[]>;
  /** What has to be on the tablet, while she has one. */
  onTablet?: Set<string>;
  /** Every message that she or Boris saw as sent. */
  known: Set<string>;
  /** What Anna has said may be lost. */
  givenUp: Set<string>;
  /** The messages in each saved version. */
  versions: Map<string, Set<string>>;
  /** Her second phone and the new one are signed in to another cloud. So she writes every recovery key down. */
  hasTwoClouds: boolean;
  /** The last number that was used for a message or a PIN. */
  count: number;
}

export async function createWorld(seed: number): Promise<World> {
  const story: string[] = [];
  const random = seededRandom(seed);
  const backend = await startTestBackend({ dataDir: undefined, guards: USERS_GUARDS });
  const versions: World["versions"] = new Map();
  const hasTwoClouds = seed % 2 === 1;
  const otherCloud = newCloud();
  const own = (label: string) =>
    newOwnDevice(
      backend,
      label,
      (line) => story.push(line),
      (app) => {
        watchVersions(app, versions);
        if (hasTwoClouds && OTHER_CLOUD.includes(label)) app.testPlatform.native.set("CloudKey", otherCloud);
      },
    );
  const phones = ["first phone", "second phone", "third phone"].map(own);
  const world: World = {
    ...{ random, backend, story, phones, versions, hasTwoClouds },
    unusedPhone: own("new phone"),
    tablet: own("tablet"),
    boris: newDevice(backend, "Boris", () => undefined),
    phone: phones[0]!,
    writtenKeys: [],
    left: new Map(),
    declined: new Map(),
    known: new Set(),
    givenUp: new Set(),
    count: 0,
  };
  for (const device of [world.phone, world.boris]) await signUp(device);
  await becomeContacts(world.phone, world.boris);
  await openChat(world.phone, world.boris);
  await openChat(world.boris, world.phone);
  await write(world.phone, CHAT, "0");
  world.known.add("0");
  return world;
}

const OTHER_CLOUD = ["second phone", "new phone"];

function newCloud(): CloudKeyModule {
  const keys = new Map<string, string>();
  return {
    isAvailable: async () => true,
    isEndToEndEncrypted: async () => true,
    read: async (userId) => keys.get(userId) ?? null,
    write: async (userId, key) => void keys.set(userId, key),
  };
}

/** Notes which messages go into each version that the app saves. */
function watchVersions({ chatDbLazy, backupApi }: App, versions: World["versions"]): void {
  const { exportPage } = chatDbLazy;
  const { saveBackup } = backupApi;
  let exported = new Set<string>();
  chatDbLazy.exportPage = async (table, after, count) => {
    const page = await exportPage(table, after, count);
    if (table === "messages" && after === 0) exported = new Set();
    if (table === "messages") for (const { body } of page) exported.add(String(body));
    return page;
  };
  backupApi.saveBackup = (version) => {
    versions.set(version.backupId, exported);
    return saveBackup(version);
  };
}

export async function messagesOn(device: OwnDevice): Promise<Set<string>> {
  return device.unseen(async () => new Set((await device.messages(CHAT)).map(({ body }) => body)));
}

export async function savedVersions({ phone, versions }: World): Promise<Set<string>[]> {
  const state = await phone.unseen(({ fetchBackupState }) => fetchBackupState());
  if (state.type !== "backup.backup") return [];
  return state.versions.map(({ backupId }) => must(versions.get(backupId), "a saved version is known"));
}

export const allOf = (sets: Iterable<string>[]) => new Set(sets.flatMap((set) => [...set]));

export function learn({ known, onTablet }: World, text: string): void {
  known.add(text);
  onTablet?.add(text);
}

export function giveUpAllBut({ known, givenUp }: World, kept: Set<string>): void {
  for (const message of known) if (!kept.has(message)) givenUp.add(message);
}

/** She gives up what is neither saved nor on the phone that she takes instead, or was declined there. */
export function giveUpFor(
  { known, givenUp, left, declined }: World,
  next: OwnDevice,
  saved: Set<string>[],
): void {
  const there = left.get(next) ?? new Set();
  const offered = allOf(saved);
  for (const text of declined.get(next) ?? []) offered.delete(text);
  for (const text of known) if (!there.has(text) && !offered.has(text)) givenUp.add(text);
}

/** Waits for a minute, and for another after a restart, with which users help themselves. */
export async function sooner<Result>(world: World, device: OwnDevice, check: () => Result | Promise<Result>) {
  try {
    return await soon(check, 500);
  } catch (error) {
    world.story.push(`  a restart has to help: ${error}`);
    await device.start();
    return soon(check, 500);
  }
}

export async function hasAll(device: OwnDevice, owed: Iterable<string>): Promise<void> {
  const there = await messagesOn(device);
  const missing = [...owed].filter((text) => !there.has(text));
  must(missing.length === 0, `the ${device.label} has [${missing.join(" ")}] too`);
}

/** Gives what the app answers, at last, to somebody who asks again after a failure. */
export async function ask<Answer>(
  device: OwnDevice,
  question: (app: App) => Promise<Answer>,
): Promise<Answer> {
  const answers: Answer[] = [];
  await device.press(async (app) => answers.push(await question(app)));
  return answers[0]!;
}
