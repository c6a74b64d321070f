// Anna backs up, restores, and moves between her phones and a tablet at random, while calls to the server and to the
// storage fail and apps die. A seed decides what is done, but not how the timing falls.

import { it } from "vitest";
import { soon } from "../story/clock";
import { backsUp, restoreVersion } from "./moves/backups";
import { doSomething } from "./moves/deeds";
import { losesPhone, pickUp } from "./moves/phones";
import { createWorld, hasAll, type World } from "./moves/world";
import { onStoryClock, printIfFailed } from "./phones";
import { seeds } from "./seeds";

const DEEDS = 40;
/** Only there to end a hang. */
const TIME_LIMIT_MS = 600_000;

onStoryClock();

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
  async (seed, context) => {
    const world = await createWorld(seed);
    const { story } = world;
    printIfFailed(seed, story, context);
    context.onTestFinished(() => {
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
