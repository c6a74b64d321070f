/*
 * Waits until a person is free of faults and deeds, then swaps in the phone that takes over the
 * account and waits for the history there. Meanwhile isAfflicted and busy act as locks, since
 * startFault and startDeed pass over whoever has them set.
 */
import { setTimeout as sleep } from "node:timers/promises";
import { handOverAccount, soon } from "../support/messengers";
import { onPhoneOf, type Person, type World, watchSends } from "./world";

/** The others write on meanwhile, and the server fails as before. Only the two phones are spared. */
export async function moveToNewPhone(world: World, person: Person): Promise<void> {
  const { story, backend } = world;
  while (person.isAfflicted) await sleep(5);
  person.isAfflicted = true;
  while (person.busy !== undefined) await person.busy;

  story.push(`${person.name} moves to a new phone`);
  person.busy = onPhoneOf(story, person.name, async () => {
    person.phone = await handOverAccount(backend, person.phone);
    story.push(`${person.name} has keys on the new phone`);
    watchSends(world, person);
    const { app } = person.phone;
    const history = await soon(() => app.takeTransferIfAny());
    story.push(`${person.name} has the history there`);
    // Until movedMessages is set, letThingsHappen keeps adding steps; a missing history counts as
    // 0, which ends that too.
    Object.assign(person, { movedMessages: history?.messages ?? 0, busy: undefined, isAfflicted: false });
  });
  await person.busy;
}
