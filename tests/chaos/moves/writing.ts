import { pause } from "../../story/clock";
import { untilSent, write } from "../../story/deeds";
import { must } from "../../story/device";
import { learn, messagesOn, sooner, type World } from "./world";

export async function writes(world: World): Promise<void> {
  const { phone } = world;
  const text = String(++world.count);
  // The outcome of a message that could not be stored shows after a restart.
  await phone
    .whileAlive(() => write(phone, "Boris", text))
    .catch(async () => {
      await phone.start();
      await phone.unseen(() => untilSent(phone, "Boris", text));
    });
  learn(world, text);
}

/** Boris can write before she is there to read it. */
export async function hears(world: World, isThere = () => true): Promise<void> {
  const text = String(++world.count);
  await write(world.boris, "Anna", text);
  learn(world, text);
  while (!isThere()) await pause(1000);
  await sooner(world, world.phone, async () =>
    must((await messagesOn(world.phone)).has(text), `"${text}" arrives`),
  );
}
