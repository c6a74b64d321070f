/*
 * Plays the story once without a fault to learn which remote calls it makes, then builds a case
 * for each call, occurrence and kind of failure.
 */
import { describe } from "vitest";
import { tellEach } from "./cases";
import { loadPhone } from "./phone";
import { expectEnding, tellStory } from "./telling";

await loadPhone();
const calls = [...(await tellStory(expectEnding))].sort();
/** The second call of a kind often serves another purpose than the first. */
const STRUCK_CALLS = [1, 2];
const FAILURES = ["refused", "unanswered"] as const;

describe("everybody sees the same although each device was once denied", () => {
  const remote = calls.filter(([call]) => /^(server|hub|transfer) /.test(call));
  // A call that one device made three times still gives only the first two occurrences, so four
  // cases; a call made once gives two.
  const faults = remote.flatMap(([call, times]) =>
    STRUCK_CALLS.slice(0, times).flatMap((nth) => FAILURES.map((failure) => ({ call, nth, failure }))),
  );
  tellEach(
    faults.map((fault) => [`${fault.nth}. ${fault.call}, ${fault.failure}`, { fault }]),
    5,
  );
});
