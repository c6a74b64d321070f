/*
 * Checks that a second share replaces an unclaimed first one, and that a claim leaves nothing
 * behind.
 */
import { expect, it } from "vitest";
import { useShareDraftStore } from "./shareDraftStore";

it("hands out the latest share, and that once", () => {
  const { set, claim } = useShareDraftStore.getState();
  for (const text of ["first", "second"]) set({ text, fileCount: 0, attachments: Promise.resolve([]) });
  expect([claim()?.text, claim()]).toEqual(["second", null]);
});
