import { expect, it, vi } from "vitest";
import { StayOverError } from "../../foundation/errors/stayOverError";
import { beginStay, endStay } from "../account/stay";
import { untilAnswered } from "./untilAnswered";

it("a call that got no answer is not made again in the name of whoever has signed in since", async () => {
  vi.useFakeTimers();
  beginStay("anna");
  const call = vi.fn(() => Promise.reject(new Error("Network Error")));
  const failure = untilAnswered(call).catch((error: unknown) => error);
  await vi.advanceTimersByTimeAsync(1000);
  beginStay("boris");
  await vi.advanceTimersByTimeAsync(1000);
  expect(await failure).toBeInstanceOf(StayOverError);
  expect(call).toHaveBeenCalledOnce();
  vi.useRealTimers();
});

it("a signed-out device, too, asks again", async () => {
  vi.useFakeTimers();
  endStay();
  const call = vi.fn().mockRejectedValueOnce(new Error("Network Error")).mockResolvedValue("answer");
  const answer = untilAnswered(call);
  await vi.advanceTimersByTimeAsync(2000);
  expect(await answer).toBe("answer");
  vi.useRealTimers();
});
