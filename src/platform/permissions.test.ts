/*
 * Requests one blocked permission and one that can still be asked for, against scripted answers.
 */
import { afterEach, expect, it } from "vitest";
import { Permissions } from "./permissions";
import { testPlatform as t } from "./testing";

afterEach(t.reset);

it("prompts only for what can still be asked, and keeps the answer", async () => {
  t.permissions.set("CAMERA", "blocked");
  t.permissions.answer("RECORD_AUDIO", "limited");
  expect(await Permissions.check("RECORD_AUDIO")).toBe("denied");
  expect(await Permissions.requestMultiple(["CAMERA", "RECORD_AUDIO"])).toEqual({
    CAMERA: "blocked",
    RECORD_AUDIO: "limited",
  });
  // The stored "limited" is no longer "denied", so this second request prompts for nothing and
  // `asked` keeps its single entry.
  expect(await Permissions.request("RECORD_AUDIO")).toBe("limited");
  expect(t.permissions.asked).toEqual(["RECORD_AUDIO"]);
});
