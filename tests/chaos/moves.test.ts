// Anna backs up, restores, and moves between her phones and a tablet at random, while calls to the server and to the
// storage fail and apps die. A seed decides what is done, but not how the timing falls.

import { afterEach, beforeAll, beforeEach, it, vi } from "vitest";
import { soon, startClock } from "../story/clock";
import { loadPhone } from "../story/phone";
import { backsUp, restoreVersion } from "./moves/backups";
import { doSomething } from "./moves/deeds";
import { losesPhone, pickUp } from "./moves/phones";
import { createWorld, hasAll, type World } from "./moves/world";
import { seeds } from "./seeds";

const DEEDS = 40;
/** Only there to end a hang. */
const TIME_LIMIT_MS = 600_000;

let stopClock = () => {};
beforeAll(loadPhone);
beforeEach(() => {
  for (const level of ["log", "info"] as const) vi.spyOn(console, level).mockReturnValue();
  stopClock = startClock();
});
afterEach(() => {
  stopClock();
  vi.restoreAllMocks();
});

/** In the end she has all that she did not give up, and has it again on a phone that finds nothing but the backup. */
async function expectNothingLost(world: World): Promise<void> {
  await pickUp(world, restoreVersion);
  const owed = [...world.known].filter((text) => !world.givenUp.has(text));
  await soon(() => hasAll(world.phone, owed));
  const { tablet, onTablet } = world;
  if (onTablet) await soon(() => hasAll(tablet, onTablet));

  await backsUp(world);
  await losesPhone(world, world.unusedPhone, restoreVersion);
  await soon(() => hasAll(world.phone, owed));
}

it.for(seeds)(
  "no history is lost without the user's own yes (seed %i)",
  { timeout: TIME_LIMIT_MS },
  async (seed, { onTestFailed, onTestFinished }) => {
    const world = await createWorld(seed);
    const { story } = world;
    const tell = (...parts: unknown[]) => void story.push(`      ${parts.map(String).join(" ")}`);
    for (const level of ["warn", "error"] as const) vi.spyOn(console, level).mockImplementation(tell);
    onTestFailed(({ task }) => {
      for (const { message } of task.result?.errors ?? []) story.push(`failed with ${message}`);
      process.stdout.write(story.map((line) => `seed ${seed} | ${line}\n`).join(""));
    });
    onTestFinished(() => {
      for (const device of [...world.phones, world.unusedPhone, world.tablet, world.boris]) device.kill();
      return world.backend.stop();
    });

    const counts: Record<string, number> = {};
    for (let deed = 0; deed < DEEDS; deed++) {
      const name = await doSomething(world);
      counts[name] = (counts[name] ?? 0) + 1;
    }
    story.push("the end");
    await expectNothingLost(world);
    const faults = story.filter((line) => line.startsWith("  FAULT ")).length;
    const sums = { messages: world.known.size, "given up": world.givenUp.size, faults, ...counts };
    if (seeds.length > 1) process.stdout.write(`seed ${seed}: ${JSON.stringify(sums)}\n`);
  },
);
