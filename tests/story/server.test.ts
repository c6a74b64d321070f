import { describe } from "vitest";
import { tellEach } from "./cases";
import { loadPhone } from "./phone";
import { expectEnding, tellStory } from "./telling";

await loadPhone();
const calls = [...(await tellStory(expectEnding))].sort();

describe("everybody sees the same although each device was once denied", () => {
  const remote = calls.filter((call) => /^(server|hub|transfer) /.test(call));
  tellEach(
    remote.flatMap((call) => [
      [`${call}, refused`, { faults: [{ call, failure: "refused" }] }],
      [`${call}, unanswered`, { faults: [{ call, failure: "unanswered" }] }],
    ]),
    5,
  );
});
