import type { Failure } from "../../../src/platform/internal/failures";
import { type Device, newDevice } from "../../story/device";
import type { App } from "../../story/phone";
import type { TestBackend } from "../../support/backend";
import type { SeededRandom } from "../../support/seededRandom";

/** Where calls can fail, some more often. The names are those that the calls begin with. */
const PLACES = [
  ...["server", "server", "server", "hub", "transfer"],
  ...["database", "database", "files", "keyValues", "credentials", "sealedItems"],
];

interface Trouble {
  place: string;
  /** So many calls to that place go well before. */
  spared: number;
  /** All calls are hit for so long, and at least one. */
  lastsMs: number;
  endsAt?: number;
  kind: Failure | "killed";
}

export interface OwnDevice extends Device {
  label: string;
  /** Has one of the next calls fail, or the app die at it. */
  beginTrouble(random: SeededRandom): void;
  /** Nothing goes wrong any more. */
  endTrouble(): void;
  /** Waits for what only the app can end, and fails when that dies. */
  whileAlive<Result>(work: () => Result | Promise<Result>): Promise<Result>;
  /** What the test itself asks of the app. It goes well, and counts for nothing. */
  unseen<Result>(ask: (app: App) => Promise<Result>): Promise<Result>;
}

/** An app that dies is started anew at once, and its user is where they were. */
export function newOwnDevice(
  backend: TestBackend,
  label: string,
  note: (line: string) => void,
  watch: (app: App) => void,
): OwnDevice {
  let trouble: Trouble | undefined;
  let unseen = 0;
  let death = newDeath();

  const device = newDevice(
    backend,
    "Anna",
    (call) => {
      if (trouble?.endsAt !== undefined && Date.now() > trouble.endsAt) trouble = undefined;
      if (unseen > 0 || !trouble || !call.startsWith(trouble.place) || trouble.spared-- > 0) return undefined;
      const { kind, lastsMs } = trouble;
      trouble.endsAt ??= Date.now() + lastsMs;
      note(`  FAULT ${label} ${kind} at ${call.slice(0, 120)}`);
      if (kind === "killed" || lastsMs === 0) trouble = undefined;
      if (kind !== "killed") return kind;
      void dieAndRestart();
      return "refused";
    },
    watch,
  );

  async function dieAndRestart() {
    const { fail } = death;
    death = newDeath();
    device.kill();
    await device.start().catch((error) => note(`  ${label} did not start: ${error}`));
    fail(new Error("the app died"));
  }

  /** The app can die as soon as the work begins, and then another death is already awaited. */
  function whileAlive<Result>(work: () => Result | Promise<Result>): Promise<Result> {
    const { promise } = death;
    return Promise.race([work(), promise]);
  }

  const { press } = device;
  return Object.assign(device, {
    label,
    whileAlive,
    press: (action: (app: App) => unknown, isDone?: (app: App) => unknown) =>
      press(
        (app) => whileAlive(() => action(app)),
        async (app) => {
          try {
            return await isDone?.(app);
          } catch {
            return false;
          }
        },
      ),
    beginTrouble(random: SeededRandom) {
      trouble = {
        place: random.pick(PLACES),
        spared: random.int(0, random.pick([3, 15, 60])),
        lastsMs: random.chance(0.7) ? 0 : random.int(1, 6000),
        kind: random.pick(["refused", "unanswered", "killed"]),
      };
    },
    endTrouble() {
      trouble = undefined;
    },
    async unseen<Result>(ask: (app: App) => Promise<Result>) {
      unseen++;
      try {
        return await ask(device.app);
      } finally {
        unseen--;
      }
    },
  });
}

function newDeath() {
  let fail = (_: Error) => {};
  const promise = new Promise<never>((_, reject) => {
    fail = reject;
  });
  promise.catch(() => undefined);
  return { promise, fail };
}
