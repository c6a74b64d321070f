/*
 * Runs the stage record against the key-value store under fake timers and checks two things: the
 * answer each asker gets, and the text found in the store after two seconds.
 */
import { afterEach, expect, it, vi } from "vitest";
import { getItem, setItem } from "../../platform/keyValueStore";
import { setActiveAccount } from "../../session/account/accountScope";
import { beginStay, endStay } from "../../session/account/stay";
import { noteStageSeen } from "./stageSeen";

afterEach(() => void vi.useRealTimers());

it("bumps at a climb, for all who ask within two seconds, but not at first sight or after a drop", async () => {
  await setItem("streakStageSeen.anna", '{"known":2,"odd":"2"}');
  await setActiveAccount("anna");
  vi.useFakeTimers();
  const note = (...asked: [string, number][]) => Promise.all(asked.map((one) => noteStageSeen(...one)));

  // The climb from 2 to 3 is remembered for two seconds, so the second asker hears of it too. The
  // stored "2" is text and is dropped on reading, which makes 3 a first sight. Stage 0 equals the
  // default for an unknown conversation, so "young" is not recorded.
  expect(await note(["known", 3], ["known", 3], ["odd", 3], ["young", 0])).toEqual([
    true,
    true,
    false,
    false,
  ]);
  await vi.advanceTimersByTimeAsync(2000);
  expect(await getItem("streakStageSeen.anna")).toBe('{"known":3,"odd":3}');
  // The rise to 3 has been forgotten by now. The drop to 1 is recorded, so 2 counts as a climb
  // again.
  expect(await note(["known", 3], ["known", 1], ["known", 2])).toEqual([false, false, true]);
});

it("drops a save that is due after a sign-out", async () => {
  await setActiveAccount("boris");
  beginStay("boris");
  vi.useFakeTimers();
  await noteStageSeen("chat", 2);
  // The stay ends while the save is still waiting for its timer.
  endStay();
  await vi.advanceTimersByTimeAsync(2000);
  expect(await getItem("streakStageSeen.boris")).toBeNull();
});
