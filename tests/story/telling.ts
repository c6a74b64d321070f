import { readFileSync } from "node:fs";
import { expect, vi } from "vitest";
import { startTestBackend } from "../support/backend";
import { pause, soon, startClock } from "./clock";
import { whatIsSeenOn } from "./seen";
import { type Cast, gather, STORY } from "./story";

/** What everybody sees at the end. `npx vitest run tests/story/story.test.ts -u` writes it anew. */
export const ENDING = "tests/story/ending.txt";
/** Whatever nobody waits for has come right by then. */
export const HEALING_MS = 60_000;
const BETWEEN_STEPS_MS = 2000;

export const seenBy = (cast: Cast) =>
  whatIsSeenOn(Object.values(cast).filter((device) => device.isRunning()));

/** Plays the story around a new backend, and gives everybody to `judge`. */
export async function tellStory(judge: (cast: Cast) => Promise<unknown>): Promise<void> {
  const warnings: string[] = [];
  for (const level of ["log", "info"] as const) vi.spyOn(console, level).mockReturnValue();
  for (const level of ["warn", "error"] as const)
    vi.spyOn(console, level).mockImplementation(
      (...parts) => void warnings.push(parts.map(String).join(" ")),
    );
  const stopClock = startClock();
  const backend = await startTestBackend();
  const cast = gather(backend);
  try {
    for (const [name, step] of Object.entries(STORY)) {
      warnings.push(`— ${name}`);
      await step(cast);
      await pause(BETWEEN_STEPS_MS);
    }
    await judge(cast);
  } catch (error) {
    process.stdout.write(`${warnings.join("\n")}\n`);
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
  await soon(async () => expect(await seenBy(cast)).toBe(ending), HEALING_MS);
}
