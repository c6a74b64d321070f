/*
 * Plays what Anna does with the backups of her chats: she answers an offer to restore, restores
 * from the list, backs up, replaces her recovery key and deletes a version. The moves act through
 * the app on world.phone and keep the world's record in step, so that messages they can cost are
 * noted as given up. Restoring runs through restoreVersion, which tries one way to open the backup
 * and falls back to the other if the key is wrong. Written keys stand newest first, and
 * restoreByKey relies on that order.
 */
import type { RestoreUnlock } from "../../../src/security/backup/restoreBackup";
import { soon } from "../../story/clock";
import { must } from "../../story/device";
import type { OwnDevice } from "./device";
import { allOf, ask, giveUpAllBut, hasAll, messagesOn, savedVersions, type World } from "./world";

/**
 * restoresFromList finds this failure by its text, so what is thrown and what is searched for must
 * stay the same.
 */
const NO_KEY = "she has written down no key";

const savedOn = ({ app }: OwnDevice) => {
  const { remote } = app.useBackupStore.getState();
  return remote?.type === "backup.backup" ? remote : undefined;
};

export async function answerOffer(world: World): Promise<void> {
  const { phone, random } = world;
  const choice = random.int(1, 10);
  if (choice <= 2) {
    world.story.push("  she starts fresh");
    await doesWithoutRest(world);
    return phone.press(({ resolveRestore }) => resolveRestore("freshStart"));
  }
  return restoreVersion(world, choice === 4 ? 1 : 0);
}

/** What other versions hold is not on the phone that she has answered, and is not offered to it again. */
async function doesWithoutRest(world: World): Promise<void> {
  const there = await messagesOn(world.phone);
  giveUpAllBut(world, there);
  // This replaces an earlier list for the phone. With 0, 1 and 2 known and 0 and 2 on the phone,
  // [1] is declined, and giveUpFor then no longer counts a backup as a source of 1 there.
  world.declined.set(
    world.phone,
    [...world.known].filter((text) => !there.has(text)),
  );
}

export async function restoreVersion(world: World, wanted = 0): Promise<void> {
  const { phone } = world;
  const versions = await savedVersions(world);
  // With a single version, a wish for version 1 falls back to 0, the newest.
  const index = versions[wanted] ? wanted : 0;
  const prefersKey = world.writtenKeys.length > 0 && world.random.chance(0.3);
  world.story.push(
    `  she restores version ${index} of ${versions.length}${prefersKey ? " with her key" : ""}`,
  );
  // Read before the restore, so it tells whether the phone had a history of its own beforehand.
  // Only without one is the rest settled at the end.
  const isOffered = !phone.app.useBackupStore.getState().hasOwnHistory;
  await phone.press(async (app) => {
    const userId = phone.userId;
    if (!savedOn(phone)) await app.refreshBackupState();
    const backup = must(savedOn(phone), "there is a backup");
    const path = await app.restorePathOf(userId, backup);
    const restore = (unlock: RestoreUnlock) =>
      app.restoreBackup(app.currentStay(), backup, unlock, backup.versions[index]);
    const byKey = () => restoreByKey(world.writtenKeys, restore);
    const byCloud = () => restore({ kind: "cloud", pin: path === "cloudWithPin" ? world.pin : undefined });
    // The screen offers the other way too. A version from before a reset of the PIN opens only with the key.
    const [first, second] = path === "recovery" || prefersKey ? [byKey, byCloud] : [byCloud, byKey];
    // Only a wrong key leads to the second way; other failures go back to the press. If the
    // cloud's key does not fit and she has written none down, NO_KEY comes out.
    await first().catch((error) => (isWrongKey(error) ? second() : Promise.reject(error)));
    await app.resolveRestore("restored");
    app.forgetRememberedPin();
  });
  if (isOffered) await doesWithoutRest(world);
}

/** The screen with the list reads it anew whenever it is opened. */
export async function restoresFromList(world: World, index: number): Promise<void> {
  const { phone, givenUp } = world;
  await ask(phone, ({ refreshBackupState }) => refreshBackupState());
  if (!savedOn(phone)) return;
  const versions = await savedVersions(world);
  await restoreVersion(world, index).catch(async (error) => {
    // A forgotten PIN closes the versions for whoever has no key. They may then hold no more than the phone does.
    if (!String(error).includes(NO_KEY)) throw error;
    const held = versions[index] ?? versions[0] ?? [];
    await hasAll(
      phone,
      [...held].filter((text) => !givenUp.has(text)),
    );
  });
}

const isWrongKey = (error: unknown) => String(error).includes("GCM_TAG_INVALID");

/** The newest key opens the newest version. An older one may still need the key before it. */
async function restoreByKey(keys: string[], restore: (unlock: RestoreUnlock) => Promise<unknown>) {
  // With keys [B, A] and a version sealed with A, B fails as a wrong key and A is tried. The last
  // key's failure is passed on as it is, so the throw after the loop is reached only with an empty
  // list.
  for (const [index, recoveryKey] of keys.entries()) {
    try {
      return await restore({ kind: "recovery", recoveryKey });
    } catch (error) {
      if (!isWrongKey(error) || index === keys.length - 1) throw error;
    }
  }
  throw new Error(NO_KEY);
}

function noteKey(world: World, key: string): void {
  // A key that is noted again moves to the front and stands there once: [B, A] becomes [A, B].
  world.writtenKeys = [key, ...world.writtenKeys.filter((other) => other !== key)];
}

export async function looksAtKey(world: World): Promise<void> {
  const { phone } = world;
  await phone.press(async (app) => {
    const key = await app.recoveryKeyToShow(app.fetchBackupState, true, async () => world.pin);
    if (!key) return world.story.push("  no key is shown");
    noteKey(world, key);
    app.useBackupStore.getState().setHasNewRecoveryKey(false);
    await app.noteRecoveryKeySeen(phone.userId);
  });
}

/** There is no way to overwrite a protected backup: she can only restore it first. */
export async function backsUp(world: World): Promise<void> {
  const { phone } = world;
  const { useBackupStore, isSavedBackupProtected } = phone.app;
  if (isSavedBackupProtected({ ...useBackupStore.getState(), now: Date.now() })) await restoreVersion(world);
  // The button waits for a backup that has begun by itself.
  await soon(() => must(phone.app.useBackupStore.getState().activity === "idle", "no backup runs"));
  await phone.press(({ runBackupNow }) => runBackupNow({ askPin: async () => world.pin }));
}

export async function replacesKey(world: World): Promise<void> {
  const { phone } = world;
  const { useBackupStore, isSavedBackupProtected } = phone.app;
  if (isSavedBackupProtected({ ...useBackupStore.getState(), now: Date.now() })) return;
  const before = await phone.unseen((app) => app.readRecoveryKey(phone.userId));
  giveUpAllBut(world, await messagesOn(phone));
  await phone
    .press((app) => app.runBackupNow({ rotateRecoveryKey: true, askPin: async () => world.pin }))
    .catch((error) => world.story.push(`  not replaced: ${error}`));
  // A failed press may still have replaced the key, so the comparison of before and after decides,
  // not the outcome of the press.
  const after = await phone.unseen((app) => app.readRecoveryKey(phone.userId));
  if (!after || after === before) return;
  noteKey(world, after);
  await phone.unseen((app) => app.noteRecoveryKeySeen(phone.userId));
}

export async function deletesBackup(world: World): Promise<void> {
  const [newest, ...older] = await savedVersions(world);
  if (!newest) return;
  // What neither the phone nor an older version holds may be lost. With 0, 1 and 2 known, 1 on the
  // phone and 0 in an older version, 2 is given up.
  giveUpAllBut(world, allOf([await messagesOn(world.phone), ...older]));
  await world.phone.unseen((app) => app.refreshBackupState());
  const { backupId } = must(savedOn(world.phone)?.versions[0], "there is a backup");
  await world.phone.press(async ({ deleteBackup, useBackupStore }) => {
    const data = await deleteBackup(backupId);
    const { setRemote, update } = useBackupStore.getState();
    setRemote(data);
    if (data.type === "backup.backupEmpty") await update({ lastSuccessAt: null });
  });
}
