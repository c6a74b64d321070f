// Four phones and a tablet chat at random while everything that can fail does, and one account moves to a new phone.
// `CHAOS_SEEDS=100-199` runs those seeds instead of the one that is fixed here.
// A seed decides what is done, but not how the timing falls.

import { setTimeout as sleep } from "node:timers/promises";
import { afterAll, beforeAll, it, vi } from "vitest";
import { stopPhones } from "../support/phone";
import { type BundledBackend, bundleBackend } from "../support/serverProcess";
import { changeText, startDeed } from "./deeds";
import { FAULTS, startFault } from "./faults";
import { moveToNewPhone } from "./move";
import { seeds } from "./seeds";
import { findFaults, readGroupFacts } from "./verdict";
import { createWorld, tellWarning, type World } from "./world";

const STEPS = 280;
const STEPS_PER_FAULT = 15;
const STEPS_BEFORE_MOVE = 100;
const STEPS_AFTER_MOVE = 60;
const MAX_STEP_MS = 70;
/** Longer than the pauses after which the app tries things again. It only runs out when the test fails. */
const SETTLING_MS = 120_000;
const NEVER = new Promise<never>(() => undefined);

let bundle: BundledBackend;
beforeAll(async () => {
  for (const level of ["log", "info"] as const) vi.spyOn(console, level).mockReturnValue();
  vi.spyOn(console, "warn").mockImplementation(tellWarning);
  bundle = await bundleBackend();
});
afterAll(() => {
  stopPhones();
  bundle.remove();
  vi.restoreAllMocks();
});

/** Every kind of fault strikes twice. Completes when all are over, and nobody is doing anything. */
async function letThingsHappen(world: World): Promise<void> {
  const { random, people } = world;
  const due = random.shuffle([...FAULTS, ...FAULTS]);
  const faults: Promise<unknown>[] = [];
  const mover = random.pick(world.members);
  let moving: Promise<void> = Promise.resolve();
  for (let step = 0, end = STEPS; step < end || faults.length < due.length; step++) {
    if (step === STEPS_BEFORE_MOVE) moving = moveToNewPhone(world, mover);
    if (mover.movedMessages === undefined) end = Math.max(end, step + STEPS_AFTER_MOVE);
    startDeed(world, step);
    const next = step >= faults.length * STEPS_PER_FAULT && due[faults.length];
    // A few milliseconds later, the deed is in mid-flight.
    await sleep(random.int(0, 10));
    const fault = next && startFault(world, next, step);
    if (fault) faults.push(fault);
    // A fault that could not be undone ends the run, which would otherwise wait for it for ever.
    await Promise.race([
      sleep(random.int(0, MAX_STEP_MS)),
      Promise.all([...faults, moving]).then(() => NEVER),
    ]);
  }
  await Promise.all([...faults, moving]);
  await Promise.all(people.map(({ busy }) => busy));
}

/** As a user would, who has seen an edit or a deletion fail. Whoever is out of the group cannot. */
async function repeatDoubtfulChanges({ written, story }: World): Promise<void> {
  for (const message of written.values()) {
    const text = message.doubtful.at(-1);
    if (text !== undefined)
      await changeText(message, text).catch((error) => story.push(`not repeated: ${error}`));
  }
}

it.concurrent.for(seeds)(
  "what was shown as sent ends up with every member and nobody else (seed %i)",
  { timeout: 5 * SETTLING_MS },
  async (seed, { expect, onTestFailed, onTestFinished }) => {
    const world = await createWorld(bundle, seed);
    onTestFailed(() => {
      const busy = world.people.filter(({ busy }) => busy !== undefined).map(({ name }) => name);
      const lines = [...world.story, `still busy: [${busy}]; server down: ${world.isServerDown}`];
      process.stdout.write(lines.map((line) => `seed ${seed} | ${line}\n`).join(""));
    });
    onTestFinished(() => {
      for (const { phone } of world.people) phone.kill();
      return world.backend.stop();
    });

    await letThingsHappen(world);
    await repeatDoubtfulChanges(world);
    await vi.waitFor(async () => expect(await findFaults(world, await readGroupFacts(world))).toEqual([]), {
      timeout: SETTLING_MS,
      interval: 500,
    });

    const sent = [...world.written.values()].filter(({ sentAt }) => sentAt);
    const counts = {
      sent: sent.length,
      media: sent.filter(({ isMedia }) => isMedia).length,
      "from the tablet": sent.filter(({ author }) => author === world.tablet).length,
      "moved to the new phone": Math.max(...world.members.map(({ movedMessages = 0 }) => movedMessages)),
      faults: world.story.filter((line) => line.includes(": FAULT ")).length,
      "changes of the group": (await readGroupFacts(world)).changes.length,
    };
    for (const [what, count] of Object.entries(counts)) expect(count, what).toBeGreaterThan(0);
    if (seeds.length > 1) process.stdout.write(`seed ${seed}: ${JSON.stringify(counts)}\n`);
  },
);
