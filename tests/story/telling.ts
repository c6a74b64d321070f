import { readFileSync } from "node:fs";
import { expect, vi } from "vitest";
import { startTestBackend, USERS_GUARDS } from "../support/backend";
import { pause, soon, startClock } from "./clock";
import { type Fault, strikeOnce } from "./faults";
import { whatIsSeenOn } from "./seen";
import { type Cast, gather, STORY } from "./story";

const ENDING = "tests/story/ending.txt";
const BETWEEN_STEPS_MS = 2000;
const LOOK_EVERY_MS = 2000;

export interface Telling {
  /** It strikes every device once. */
  fault?: Fault;
  /** The step after which all phones lose their memory, and start again on what they had stored. */
  reloadAfter?: string;
}

const running = (cast: Cast) => Object.values(cast).filter((device) => device.isRunning());

export const seenBy = (cast: Cast) => whatIsSeenOn(running(cast));

/**
 * Plays the story around a new backend, and has `judge` look at everybody. Gives the calls that were made, each with the
 * most times that one device made it.
 */
export async function tellStory(
  judge: (cast: Cast) => Promise<unknown>,
  { fault, reloadAfter }: Telling = {},
): Promise<Map<string, number>> {
  const calls = new Map<string, number>();
  const log: string[] = [];
  const note = (...parts: unknown[]) => void log.push(parts.map(String).join(" "));
  for (const level of ["log", "info"] as const) vi.spyOn(console, level).mockReturnValue();
  for (const level of ["warn", "error"] as const) vi.spyOn(console, level).mockImplementation(note);
  const stopClock = startClock();
  const backend = await startTestBackend({ dataDir: undefined, guards: USERS_GUARDS });
  const cast = gather(backend, () =>
    strikeOnce(fault, (call, nth, failure) => {
      calls.set(call, Math.max(nth, calls.get(call) ?? 0));
      if (failure) note(`  FAULT: ${call}, ${failure}`);
    }),
  );
  try {
    for (const [name, step] of Object.entries(STORY)) {
      note(`— ${name}`);
      await step(cast);
      await pause(BETWEEN_STEPS_MS);
      if (name === reloadAfter) for (const device of running(cast)) await device.start();
    }
    note("— the end");
    await judge(cast);
    return calls;
  } catch (error) {
    process.stdout.write(`${log.join("\n")}\n`);
    throw error;
  } finally {
    for (const device of Object.values(cast)) device.kill();
    await backend.stop();
    stopClock();
    vi.restoreAllMocks();
  }
}

/** Waits until everybody sees what they see without a fault. */
export async function expectEnding(cast: Cast): Promise<void> {
  const ending = readFileSync(ENDING, "utf8").trim();
  await soon(async () => expect(await seenBy(cast)).toBe(ending), LOOK_EVERY_MS);
}
