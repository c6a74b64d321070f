/*
 * Checks that what begins in one stay has no effect after it: first on the stay itself, then on
 * reads that are repeated after a failure, and finally through the limits store with a scripted
 * server. The first two tests work on the module's shared current stay, so each sets it up before
 * use.
 */
import { expect, it, vi } from "vitest";
import { later, ok, scriptedPhone } from "../../../tests/support/scriptedPhone";
import { StayOverError } from "../../foundation/errors/stayOverError";
import { announceConnection } from "../../foundation/onReturn";
import type { ScriptedAnswer } from "../../platform/testing";
import { beginStay, currentStay, endStay, readUntilKnown, resumeStay } from "./stay";

it("ends at the sign-out, also for the same user's next sign-in", async () => {
  resumeStay("anna");
  const stay = currentStay();
  const answer = later();
  const remove = vi.fn();
  const result = stay.within(answer.promise.then(() => Promise.reject(new Error("session revoked"))));
  const guarded = stay.guard({ remove });

  beginStay("anna");
  expect([stay.isOver, currentStay()]).toEqual([false, stay]);
  endStay();
  expect(currentStay().isOver).toBe(true);
  beginStay("anna");

  // The work fails with its own error only after the stay has ended, and the caller must get
  // StayOverError in its place.
  answer.resolve();
  await expect(result).rejects.toThrow(StayOverError);
  await expect(guarded.remove()).rejects.toThrow(StayOverError);
  expect(remove).not.toHaveBeenCalled();
  expect([stay.isOver, currentStay().isOver]).toEqual([true, false]);
});

it("reads what has to be known until it is, until the server refuses it, or until the sign-out", async () => {
  vi.spyOn(console, "warn").mockReturnValue();
  beginStay("anna");
  const read = vi.fn<() => Promise<void>>().mockRejectedValue(new Error("503"));
  const load = readUntilKnown(read, "unread:");
  // Counts only the reads that a returning connection sets off. The zero timeout lets the retry
  // run before the calls are counted.
  const callsAfterReturn = async () => {
    read.mockClear();
    announceConnection();
    await new Promise((resolve) => setTimeout(resolve));
    return read.mock.calls.length;
  };

  await load();
  expect(await callsAfterReturn()).toBe(1);
  read.mockResolvedValue();
  // The first return repeats the read, which now succeeds and is forgotten, so the second finds
  // nothing waiting.
  expect([await callsAfterReturn(), await callsAfterReturn()]).toEqual([1, 0]);
  // Status 400 makes this a refusal, after which no retry is planned, unlike after the plain error
  // above.
  read.mockRejectedValue(Object.assign(new Error("moods are switched off"), { status: 400 }));
  await load();
  expect(await callsAfterReturn()).toBe(0);
  read.mockRejectedValue(new Error("503"));
  // Leaves a retry waiting, which must not call read once the stay has ended.
  await load();
  endStay();
  expect(await callsAfterReturn()).toBe(0);
});

it("keeps an answer of the session before from the same user's next one", async () => {
  const phone = await scriptedPhone();
  await phone.signIn();
  const oldAnswer = later<ScriptedAnswer>();
  phone.server.on("account.getLimits", oldAnswer.promise);
  const refresh = phone.useLimitsStore.getState().refresh();
  // The request has to be out before the sign-out, or there would be no old answer to arrive late.
  await vi.waitUntil(() => phone.server.calls("account.getLimits").length);

  await phone.auth().clearAuth();
  await phone.signIn();
  oldAnswer.resolve(ok({ forwardMaxChats: 9 }));
  await refresh;
  expect(phone.useLimitsStore.getState().limits).toBeNull();
});
