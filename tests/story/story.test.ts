/*
 * Plays the story without a fault and compares what the running devices show with the file that
 * `expectEnding` reads.
 */
import { beforeAll, expect, it } from "vitest";
import { MINUTE_MS, pause } from "./clock";
import { loadPhone } from "./phone";
import { seenBy, tellStory } from "./telling";

beforeAll(loadPhone);

it("everybody ends up seeing what the others did", () =>
  tellStory(async (cast) => {
    await pause(MINUTE_MS);
    await expect(await seenBy(cast)).toMatchFileSnapshot("ending.txt");
  }));
