/*
 * Sets, changes, removes and resets the PIN of Anna's account, and keeps world.pin in step. A move
 * that could leave the backup open to the recovery key alone goes ahead only if she has written
 * one down. world.pin changes only after the press has gone through.
 */
import { MINUTE_MS, pause, sleepADay } from "../../story/clock";
import { PASSWORD } from "../../story/deeds";
import { looksAtKey } from "./backups";
import { ask, type World } from "./world";

/** She agrees to a change after which only the recovery key opens the backup, if she has written that down. */
async function mayChangePin(world: World, currentPin?: string): Promise<boolean> {
  if (!(await ask(world.phone, (app) => app.wouldCloseBackup(currentPin)))) return true;
  world.story.push(`  it would close the backup, and she has ${world.writtenKeys.length} keys`);
  return world.writtenKeys.length > 0;
}

export async function changesPin(world: World): Promise<void> {
  const { phone, pin: old } = world;
  // The count is shared with the messages, so no PIN comes twice: after message 6 the PIN is 1007.
  const pin = String(1000 + ++world.count);
  // If the new PIN is accepted, the change took effect, even when its answer was lost.
  const isSet = () => phone.app.accountPinApi.check(pin).then(() => true);
  if (!(await mayChangePin(world, old))) return;
  await phone.press((app) => app.applyAccountPin(pin, old), isSet);
  world.pin = pin;
}

export async function removesPin(world: World, isForgotten: boolean): Promise<void> {
  const { phone, pin } = world;
  if (!pin) return;
  if (!(await mayChangePin(world, isForgotten ? undefined : pin))) return;
  await phone.press(
    (app) => app.removeAccountPin(isForgotten ? { password: PASSWORD } : { currentPin: pin }),
    async ({ accountPinApi }) => (await accountPinApi.get()).data.type === "accountPinNone",
  );
  world.pin = undefined;
}

/** The backup is then open to the recovery key alone, so she looks for that first. */
export async function resetsPin(world: World): Promise<void> {
  const { phone, backend } = world;
  if (!world.pin) return;
  await looksAtKey(world);
  if (world.writtenKeys.length === 0) return;
  await phone.press(
    async ({ accountPinApi }) => {
      const { authHash } = (await accountPinApi.requestReset()).data;
      await accountPinApi.confirmReset(authHash, await backend.latestCode("anna@zuna.test"));
    },
    async ({ accountPinApi }) => (await accountPinApi.get()).data.type === "accountPinResetPending",
  );
  // The confirmed request only leaves the reset pending, so eight days pass before the world
  // counts the PIN as gone.
  for (let day = 0; day < 8; day++) sleepADay();
  await pause(2 * MINUTE_MS);
  world.pin = undefined;
}
