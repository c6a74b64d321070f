import { execFileSync } from "node:child_process";
import { it, type TestContext } from "vitest";
import { seededRandom } from "../support/seededRandom";
import { KNOWN } from "./known";
import { expectEnding, type Telling, tellStory } from "./telling";

/** Only there to end a hang: a story takes seconds, but on a busy machine many. */
const TIME_LIMIT_MS = 300_000;

/** The commit decides which cases are told, unless `STORY=all` asks for the whole table. */
function shareOf<Case>(cases: Case[], count: number): Case[] {
  if (process.env.STORY === "all") return cases;
  return seededRandom(Number.parseInt(commit().slice(0, 8), 16))
    .shuffle(cases)
    .slice(0, count);
}

function commit(): string {
  try {
    return execFileSync("git", ["rev-parse", "HEAD"], { encoding: "utf8", stdio: "pipe" });
  } catch {
    // This is a copy without its history.
    return "0";
  }
}

/** A test for each case. One of a known fault has to fail, so that nobody overlooks its mend. */
export function tellEach(cases: [name: string, telling: Telling][], count: number): void {
  for (const [name, telling] of shareOf(cases, count)) {
    const reason = KNOWN[name];
    async function tell({ skip }: TestContext) {
      const calls = await tellStory(expectEnding, telling);
      // Some calls are made only when the timing falls so.
      const { fault } = telling;
      if (fault && (calls.get(fault.call) ?? 0) < fault.nth) skip("nobody made that call");
    }
    if (reason) it.fails(`${name} (known: ${reason})`, tell, TIME_LIMIT_MS);
    else it(name, tell, TIME_LIMIT_MS);
  }
}
