/*
 * Runs untilAnswered on fake timers to check when an unanswered call is repeated: not after
 * another user has signed in, but also for a signed-out device, and later than usual for calls
 * through the hub.
 */
import { expect, it, vi } from "vitest";
import { StayOverError } from "../../foundation/errors/stayOverError";
import { wait } from "../../platform/clock";
import { beginStay, endStay } from "../account/stay";
import { HUB_REPEAT_WITHIN_MS, untilAnswered } from "./untilAnswered";

it("a call that got no answer is not made again in the name of whoever has signed in since", async () => {
  vi.useFakeTimers();
  beginStay("anna");
  const call = vi.fn(() => Promise.reject(new Error("Network Error")));
  const failure = untilAnswered(call).catch((error: unknown) => error);
  // The pause before a repeat lasts 2000 ms, so the other user signs in halfway through it.
  await vi.advanceTimersByTimeAsync(1000);
  beginStay("boris");
  await vi.advanceTimersByTimeAsync(1000);
  expect(await failure).toBeInstanceOf(StayOverError);
  expect(call).toHaveBeenCalledOnce();
  vi.useRealTimers();
});

// With no stay to watch, the pause is a plain wait and nothing can cut it short.
it("a signed-out device, too, asks again", async () => {
  vi.useFakeTimers();
  endStay();
  const call = vi.fn().mockRejectedValueOnce(new Error("Network Error")).mockResolvedValue("answer");
  const answer = untilAnswered(call);
  await vi.advanceTimersByTimeAsync(2000);
  expect(await answer).toBe("answer");
  vi.useRealTimers();
});

// The repeat falls due at 30 s + 2 s = 32 s, which is past the default limit of 30 s but within
// the hub's 45 s.
it("a call through the hub is made again after the 30 s in which that notices a silent line", async () => {
  vi.useFakeTimers();
  const call = vi.fn().mockResolvedValue("answer");
  call.mockImplementationOnce(async () => {
    await wait(30_000);
    throw new Error("Server timeout elapsed without receiving a message from the server.");
  });
  const answer = untilAnswered(call, HUB_REPEAT_WITHIN_MS);
  await vi.advanceTimersByTimeAsync(32_000);
  expect(await answer).toBe("answer");
  vi.useRealTimers();
});
