import { beforeAll, expect, it } from "vitest";
import { pause } from "./clock";
import { loadPhone } from "./phone";
import { HEALING_MS, seenBy, tellStory } from "./telling";

beforeAll(loadPhone);

it("everybody ends up seeing what the others did", () =>
  tellStory(async (cast) => {
    await pause(HEALING_MS);
    await expect(await seenBy(cast)).toMatchFileSnapshot("ending.txt");
  }));
