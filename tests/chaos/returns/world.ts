import { pause } from "../../story/clock";
import * as they from "../../story/deeds";
import { type Device, newDevice } from "../../story/device";
import { startTestBackend, type TestBackend } from "../../support/backend";
import { type SeededRandom, seededRandom } from "../../support/seededRandom";
import { linesOf, type Seen, seenOn } from "./seen";

/** Anna moves back to phones that she had left, while one tablet of hers has been there all the time. */
export interface World {
  random: SeededRandom;
  backend: TestBackend;
  story: string[];
  phones: Device[];
  phone: Device;
  witness: Device;
  /** She links it and takes it off again. */
  tablet: Device;
  isTabletLinked: boolean;
  boris: Device;
  vera: Device;
  /** What each device could have shown when it was left. */
  left: Map<Device, Seen>;
  /** The messages whose present state never reached the device. */
  unknowable: Map<Device, Set<string>>;
  count: number;
}

/** Lets everything arrive that is on its way. */
export const settle = () => pause(5000);

export async function createWorld(seed: number): Promise<World> {
  const backend = await startTestBackend({ dataDir: undefined });
  const device = (name: string) => newDevice(backend, name, () => undefined);
  const phones = [device("Anna"), device("Anna"), device("Anna")];
  const [phone] = phones as [Device];
  const [witness, boris, vera] = [device("Anna"), device("Boris"), device("Vera")];
  const world: World = {
    ...{ random: seededRandom(seed), backend, story: [], phones, phone, witness, boris, vera },
    ...{ tablet: device("Anna"), isTabletLinked: false, count: 0 },
    ...{ left: new Map(), unknowable: new Map() },
  };
  for (const user of [phone, boris, vera]) await they.signUp(user);
  for (const friend of [boris, vera]) {
    await they.becomeContacts(phone, friend);
    await they.openChat(phone, friend);
    await they.openChat(friend, phone);
  }
  await they.linkTablet(witness, phone);
  await foundGroup(world);
  return world;
}

export async function foundGroup(world: World): Promise<void> {
  const { phone, boris, vera } = world;
  await they.foundGroup(phone, `Group ${++world.count}`, boris, vera);
}

/** Whoever takes the device up again without the chats of the others has missed what has changed since. */
export function missedBy({ left, unknowable }: World, device: Device, present: Seen): Set<string> {
  const before = linesOf(left.get(device) ?? { order: [], chats: {} });
  const missed = [...linesOf(present)].filter(([key, line]) => before.get(key) !== line);
  return new Set([...missed.map(([key]) => key), ...(unknowable.get(device) ?? [])]);
}

export async function leave(world: World, device: Device): Promise<void> {
  await settle();
  world.left.set(device, await seenOn(world.witness));
}
