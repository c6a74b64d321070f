/*
 * Checks which faults in a server's pin are tolerated and which make the whole pin null.
 */
import { expect, it } from "vitest";
import { parsePinnedMessage } from "./pinnedMessage";

const row = { senderId: "anna", msgId: "m", scope: "all", pinnedAt: "1970-01-01T00:00:01Z" };

it("reads a pin, passing over optional members that are malformed", () => {
  expect(parsePinnedMessage({ ...row, pinnedById: 7, expiresAt: "never" })).toStrictEqual({
    ...row,
    pinnedAt: 1000,
    pinnedById: "",
  });
});

// Each fault replaces one required member; a numeric `pinnedAt` fails because only ISO text is
// read.
it.each([{ scope: "some" }, { pinnedAt: 1000 }, { msgId: null }])("refuses a pin with %j", (fault) => {
  expect(parsePinnedMessage({ ...row, ...fault })).toBeNull();
});
