/*
 * Checks how the reported steps decide the phase of a run, and that a dismissed run stays
 * dismissed.
 */
import { beforeEach, expect, it } from "vitest";
import { useBootstrapStore } from "./bootstrapStore";

const tracker = useBootstrapStore.getState;

beforeEach(() =>
  tracker().begin("anna", [
    { id: "keys", required: true },
    { id: "chats", required: true },
    { id: "stickers", required: false },
  ]),
);

// The rows show in turn that an optional success completes nothing, that a failure outweighs a
// step still running, and that a skipped required step counts as done.
it.each([
  ["done", "running", "done", "running"],
  ["failed", "running", "done", "failed"],
  ["done", "skipped", "failed", "ready"],
] as const)(
  "required steps %s and %s with an optional one %s make the run %s",
  (keys, chats, stickers, phase) => {
    for (const [id, status] of Object.entries({ keys, chats, stickers })) tracker().markStep(id, status);
    tracker().settle();
    expect(tracker().phase).toBe(phase);
  },
);

it("late reports do not reopen a dismissed run", () => {
  tracker().dismiss();
  tracker().markStep("keys", "failed", "offline");
  tracker().settle();
  tracker().markStalled();
  expect(tracker()).toMatchObject({ phase: "ready", stalled: false });
});
