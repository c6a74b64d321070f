import { setTimeout as sleep } from "node:timers/promises";
import { relaunch } from "../support/messengers";
import { onPhoneOf, type Person, type World, watchSends } from "./world";

// What goes wrong. Each fault lasts for `ms` at least, and has been undone when it completes.

const MAX_WAIT_FOR_MAIL_MS = 3000;

/** A fault that no message meets proves nothing, so it goes on until one has been sent to its victim. */
async function untilMailFor({ written }: World, victim: Person, ms: number): Promise<void> {
  const mail = () =>
    [...written.values()].filter(
      ({ author, chat, sentAt }) => sentAt && author !== victim && victim.chats.includes(chat),
    ).length;
  await sleep(ms);
  const [before, deadline] = [mail(), Date.now() + MAX_WAIT_FOR_MAIL_MS];
  while (mail() === before && Date.now() < deadline) await sleep(5);
}

type PhoneFault = (world: World, person: Person, ms: number) => Promise<unknown>;

const phoneFaults = {
  "loses its socket": ({ backend, isServerDown }, { phone }) =>
    // The server may go down while it is being asked.
    isServerDown
      ? sleep(0)
      : backend.cutHub({ userId: phone.userId, deviceId: phone.deviceId }).catch(() => undefined),

  async "is offline"(world, person, ms) {
    await person.phone.goOffline();
    await untilMailFor(world, person, ms);
    person.phone.goOnline();
  },

  /** At the kill, the server has the only copy of what has just been sent. */
  async "is offline while the server is killed"(world, person, ms) {
    await person.phone.goOffline();
    await untilMailFor(world, person, ms);
    while (world.isServerDown) await sleep(5);
    await takeServerDown(world, true);
    person.phone.goOnline();
  },

  async "is killed"(world, person, ms) {
    person.phone.kill();
    person.giveUp?.();
    await person.busy;
    person.busy = sleep(ms).then(async () => {
      person.phone = await relaunch(world.backend, person.phone);
      watchSends(world, person);
      await person.phone.app.useChatStore.getState().hydrate();
      person.busy = undefined;
    });
    await person.busy;
  },

  async "cannot use its key-value store"(world, person, ms) {
    const { phone } = person;
    phone.app.testPlatform.kv.fail(new DOMException("no room", "QuotaExceededError"));
    await untilMailFor(world, person, ms);
    phone.app.testPlatform.kv.fail(null);
  },

  async "cannot write to its database"(world, person, ms) {
    const { phone } = person;
    phone.app.testPlatform.database.setFull(true);
    await untilMailFor(world, person, ms);
    phone.app.testPlatform.database.setFull(false);
  },
} satisfies Record<string, PhoneFault>;

export type FaultName = keyof typeof phoneFaults | "the server restarts" | "the server is killed";

export const FAULTS = [
  ...Object.keys(phoneFaults),
  "the server restarts",
  "the server is killed",
] as FaultName[];

async function takeServerDown(world: World, isKilled: boolean): Promise<void> {
  world.isServerDown = true;
  if (isKilled) await world.killServer();
  await world.backend.restart();
  world.isServerDown = false;
  // A network that comes back makes the phones reconnect at once, which spares the test their growing pauses.
  for (const { name, phone } of world.people.filter(({ isAfflicted }) => !isAfflicted)) {
    phone.app.testPlatform.network.set({ isConnected: false, type: "none" });
    onPhoneOf(world.story, name, phone.goOnline);
  }
}

/** Gives nothing when the fault cannot strike just now. */
export function startFault(world: World, name: FaultName, step: number): Promise<unknown> | undefined {
  const { random, people, story } = world;
  const [person, ms] = [random.pick(people), random.int(10, 900)];
  if (name === "the server restarts" || name === "the server is killed") {
    if (world.isServerDown) return undefined;
    story.push(`${step}: FAULT ${name}`);
    return takeServerDown(world, name === "the server is killed");
  }
  if (person.isAfflicted) return undefined;
  story.push(`${step}: FAULT ${person.name} ${name} (${ms} ms)`);
  person.isAfflicted = true;
  const fault: PhoneFault = phoneFaults[name];
  return onPhoneOf(story, person.name, () => fault(world, person, ms)).finally(() => {
    person.isAfflicted = false;
  });
}
