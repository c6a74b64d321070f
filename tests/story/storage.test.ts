/*
 * Plays the story once to collect the calls without a server, hub or transfer prefix, then builds
 * a case for each in which its first occurrence is refused.
 */
import { describe } from "vitest";
import { tellEach } from "./cases";
import { loadPhone } from "./phone";
import { expectEnding, tellStory } from "./telling";

await loadPhone();
const calls = [...(await tellStory(expectEnding))].sort();

describe("everybody sees the same although the storage of each device once failed to", () => {
  const local = calls.filter(([call]) => !/^(server|hub|transfer) /.test(call));
  tellEach(
    local.map(([call]) => [call, { fault: { call, nth: 1, failure: "refused" } }]),
    3,
  );
});
