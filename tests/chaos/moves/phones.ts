/*
 * Takes Anna's account from phone to phone: by a switch that the old phone approves, after the
 * loss of the old phone, or back onto the same one after a sign-out. A move notes in world.left
 * what the old phone held, signs in on the next one and keeps a waiting screen running beside it.
 * world.phone changes only when the next phone takes over, and pickUp then waits until it is
 * ready, takes a transfer and answers an offer to restore. What can be lost on the way is given up
 * before that.
 */
import { MINUTE_MS, pause, sleepADay } from "../../story/clock";
import { signIn, signOut } from "../../story/deeds";
import { must } from "../../story/device";
import type { App } from "../../story/phone";
import { answerOffer } from "./backups";
import type { OwnDevice } from "./device";
import {
  allOf,
  ask,
  giveUpAllBut,
  giveUpFor,
  hasAll,
  messagesOn,
  savedVersions,
  sooner,
  type World,
} from "./world";
import { hears } from "./writing";

export const roleOn = ({ app }: OwnDevice) => {
  const { user, deviceRole } = app.useAuthStore.getState();
  return user ? deviceRole : "signed out";
};

/** Anna waits until her phone is ready, and answers what it asks. */
export async function pickUp(world: World, answer = answerOffer): Promise<void> {
  const { phone } = world;
  // Back on a phone, she has again what she had left there.
  const left = [...(world.left.get(phone) ?? [])];
  // Messages given up while she used another phone are owed again here, since this phone still has
  // to hold them.
  for (const message of left) world.givenUp.delete(message);
  world.left.delete(phone);
  await sooner(world, phone, () => {
    const { useBootstrapStore, useChatStore } = phone.app;
    must(roleOn(phone) === "primary", `the phone is let in, and not ${roleOn(phone)}`);
    must(useBootstrapStore.getState().phase !== "running", "the account is loaded");
    must(useChatStore.getState().e2eeState === "this-device", "the phone has keys");
  });
  // Checked before a transfer or a restore can add anything, so these messages have to come from
  // what the phone itself kept.
  await sooner(world, phone, () => hasAll(phone, left));
  await phone.press(({ untilTaken, takeTransferIfAny, giveUpTransfer }) =>
    untilTaken(takeTransferIfAny, giveUpTransfer),
  );
  if (await ask(phone, (app) => app.checkRestoreOffer())) await answer(world);
}

/** Follows what the waiting screen does on a phone that is not let in yet. */
function showWaitingScreen(device: OwnDevice): () => void {
  let isShown = true;
  let prepared = "";
  let screen: App | undefined;
  async function run() {
    for (let tick = 0; isShown; tick++, await pause(1000)) {
      if (!device.isRunning() || roleOn(device) !== "pending") continue;
      const { app } = device;
      const { state } = app.usePrimarySwitchStore.getState();
      const isFirst = app !== screen;
      screen = app;
      // An app that was started anew has prepared nothing, so even a switch that was prepared
      // before the restart is prepared again.
      if (isFirst) prepared = "";
      const pending = state?.type === "primarySwitchPending" ? state : undefined;
      if (isFirst || (tick % 5 === 0 && pending?.isHandedOver)) void app.refreshPrimarySwitch();
      // Made of both parts, so that a switch is prepared once, and once more when its transfer key
      // changes.
      const key = `${pending?.switchId} ${pending?.transferKey}`;
      if (!pending || key === prepared) continue;
      prepared = key;
      // An app that dies never answers.
      app.prepareAsNewDevice(pending).catch(() => {
        // Emptied so that the next tick tries again.
        prepared = "";
      });
    }
  }
  // The loop runs beside the move until the returned function is called, and stops at the tick
  // after that.
  void run();
  return () => {
    isShown = false;
  };
}

/**
 * Serves both sides: the old phone sees in it who asks, and the new one what it waits for.
 */
const askedSwitch = ({ app }: OwnDevice) => {
  const { state } = app.usePrimarySwitchStore.getState();
  return state?.type === "primarySwitchPending" ? state : undefined;
};

/** Anna signs in on another of her phones, which then waits beside the old one. */
async function beginMove(world: World, wanted?: OwnDevice): Promise<OwnDevice> {
  const next = wanted ?? world.random.pick(world.phones.filter((device) => device !== world.phone));
  world.story.push(`  to the ${next.label}`);
  await next.start();
  // It may still believe that it has the account.
  await sooner(world, next, () =>
    must(roleOn(next) === "signed out", `it is signed out, not ${roleOn(next)}`),
  );
  await signIn(next);
  return next;
}

async function leaveOldPhone(world: World, next: OwnDevice): Promise<void> {
  const old = world.phone;
  await old.press(
    ({ useAuthStore }) => useAuthStore.getState().clearAuth({ notifyServer: false }),
    () => roleOn(old) === "signed out",
  );
  old.kill();
  // pickUp works on world.phone, so this has to come first. It also lets a hears that waits for
  // the next phone go on.
  world.phone = next;
  await pickUp(world);
}

export async function moves(world: World, withChats: boolean): Promise<void> {
  const old = world.phone;
  const next = await beginMove(world);
  const hideScreen = showWaitingScreen(next);
  try {
    const isKeyThere = () => must(askedSwitch(old)?.transferKey, "the old phone may send its history");
    await sooner(world, old, isKeyThere);
    // Noted before the approval, which signs the old phone out.
    world.left.set(old, await messagesOn(old));
    if (!withChats) giveUpFor(world, next, await savedVersions(world));
    // Not awaited here, because it ends only when world.phone is the next phone, and leaveOldPhone
    // brings that about further down.
    const meanwhile =
      withChats && world.random.chance(0.5) ? hears(world, () => world.phone === next) : undefined;
    const approve = (app: App) => {
      const pending = must(askedSwitch(old), "a new phone asks");
      return withChats ? app.approveWithTransfer(pending) : app.approveWithoutTransfer(pending);
    };
    await old.press(approve, () => roleOn(old) === "signed out");
    await leaveOldPhone(world, next);
    await meanwhile;
  } finally {
    hideScreen();
  }
}

export async function losesPhone(world: World, wanted?: OwnDevice, answer = answerOffer): Promise<void> {
  const old = world.phone;
  // Fetched while the old phone still runs, because savedVersions asks through world.phone, which
  // is killed below.
  const saved = await savedVersions(world);
  world.left.set(old, await messagesOn(old));
  old.kill();
  const next = await beginMove(world, wanted);
  giveUpFor(world, next, saved);
  const hideScreen = showWaitingScreen(next);
  try {
    const { pin } = world;
    if (pin) {
      // What waits for the lost phone is passed on.
      const meanwhile = hears(world, () => world.phone === next);
      await sooner(world, next, () => must(askedSwitch(next)?.pinAvailable, "the PIN is asked for"));
      await next.press(
        async (app) => {
          await app.primarySwitchApi.confirmPin(must(askedSwitch(next), "it waits").switchId, pin);
          // Remembered for a restore that pickUp may lead to; restoreVersion has it forgotten
          // afterwards.
          app.rememberPin(next.userId, pin);
          await app.refreshPrimarySwitch();
        },
        () => roleOn(next) === "primary",
      );
      world.phone = next;
      await pickUp(world, answer);
      await meanwhile;
    } else {
      // Without a PIN nothing is confirmed. She waits a day and two minutes, and pickUp then
      // demands that the phone is primary.
      sleepADay();
      await pause(2 * MINUTE_MS);
      world.phone = next;
      await pickUp(world, answer);
    }
  } finally {
    hideScreen();
  }
}

export async function withdraws(world: World): Promise<void> {
  const next = await beginMove(world);
  const hideScreen = showWaitingScreen(next);
  await sooner(world, next, () => must(askedSwitch(next), "it waits"));
  await next.press(
    (app) => app.cancelSwitch(must(askedSwitch(next), "it waits")),
    () => !askedSwitch(next),
  );
  // The waiting screen goes first, so that it does not ask about a switch while the phone signs
  // out. The old phone remains world.phone, and nothing is given up.
  hideScreen();
  await signOut(next);
  next.kill();
}

export async function signsOutAndIn(world: World, wipeData: boolean): Promise<void> {
  const { phone } = world;
  if (wipeData) {
    // After a wipe only the saved versions can bring messages back, so the rest is given up before
    // the sign-out.
    giveUpAllBut(world, allOf(await savedVersions(world)));
    // A wiped phone no longer knows what she declined on it.
    world.declined.delete(phone);
  }
  await signOut(phone, wipeData);
  world.onTablet = undefined;
  await signIn(phone);
  await pickUp(world);
}
