import { afterEach, beforeAll, beforeEach, type TestContext, vi } from "vitest";
import { startClock } from "../story/clock";
import { loadPhone } from "../story/phone";

/** For a test whose whole phones share the story's clock. */
export function onStoryClock(): void {
  let stopClock = () => {};
  beforeAll(loadPhone);
  beforeEach(() => {
    for (const level of ["log", "info"] as const) vi.spyOn(console, level).mockReturnValue();
    stopClock = startClock();
  });
  afterEach(() => {
    stopClock();
    vi.restoreAllMocks();
  });
}

/** What has happened is printed, with all warnings in between, if the test fails. */
export function printIfFailed(seed: number, story: string[], { onTestFailed }: TestContext): void {
  const tell = (...parts: unknown[]) => void story.push(`      ${parts.map(String).join(" ")}`);
  for (const level of ["warn", "error"] as const) vi.spyOn(console, level).mockImplementation(tell);
  onTestFailed(({ task }) => {
    for (const { message } of task.result?.errors ?? []) story.push(`failed with ${message}`);
    process.stdout.write(story.map((line) => `seed ${seed} | ${line}\n`).join(""));
  });
}
