/*
 * Makes one case of each step in `STORY`, with that step's name as its `reloadAfter`.
 */
import { describe } from "vitest";
import { tellEach } from "./cases";
import { loadPhone } from "./phone";
import { STORY } from "./story";

await loadPhone();

describe("everybody sees the same although all apps were restarted after", () => {
  tellEach(
    Object.keys(STORY).map((step) => [step, { reloadAfter: step }]),
    2,
  );
});
