/*
 * Runs the switcher on fake time against a scripted server, with a primary, a listed and a
 * fallback origin that each answer after a delay or are down. The tests report network failures or
 * let hours pass, then look at the origin in use and at the calls that reached the server.
 */
import { afterEach, expect, it, vi } from "vitest";
import { ok, PRIMARY_ORIGIN as PRIMARY, scriptedPhone } from "../../../tests/support/scriptedPhone";
import { wait } from "../../platform/clock";
import type { ScriptedRequest } from "../../platform/testing";

const LISTED = "https://listed.zuna.test";
const FALLBACK = "https://fallback.zuna.test";

afterEach(() => vi.useRealTimers());

/** An origin answers after as many milliseconds as `delays` gives it; one that is not there is down. */
async function phoneWith(delays: Record<string, number>) {
  // Comes first so that timers set during the phone's start run on the fake clock too.
  vi.useFakeTimers();
  const phone = await scriptedPhone({ build: { API_FALLBACK_URLS: FALLBACK } });
  await phone.setServerEndpoints([LISTED]);
  for (const method of ["help.getConfig", "account.getPin", "account.checkPin"] as const) {
    phone.server.on(method, async ({ url }: ScriptedRequest) => {
      const delay = delays[new URL(url).origin];
      if (delay === undefined) return "network";
      await wait(delay);
      return ok({ apiEndpoints: [LISTED] });
    });
  }
  return phone;
}

// In the first row the primary fails at once and the fallback answers at 100 ms, yet the race
// lasts until 4000 ms, because the listed origin stands before the fallback. In the second the
// primary's answer at 200 ms ends it.
it.each([
  ["the list's order, not speed", { [LISTED]: 4000, [FALLBACK]: 100 }, 4000, LISTED],
  [
    "the primary, without waiting for the rest",
    { [PRIMARY]: 200, [LISTED]: 4000, [FALLBACK]: 100 },
    200,
    PRIMARY,
  ],
  ["nobody when all are down", {}, 0, PRIMARY],
])("a race is decided by %s", async (_, delays, endsAfter, origin) => {
  const phone = await phoneWith(delays);
  const outcome = vi.fn();
  // Not awaited, because it settles only once the clock below moves.
  void phone.reportNetworkFailure().then(outcome);
  await vi.advanceTimersByTimeAsync(endsAfter);
  expect(outcome).toHaveBeenCalledWith(origin !== PRIMARY);
  expect(phone.getApiBaseUrl()).toBe(origin);
});

it("failures share a race, and the next may start 30 s after its start", async () => {
  const phone = await phoneWith({ [PRIMARY]: 4000 });
  const racesAfter = async (ms: number) => {
    await vi.advanceTimersByTimeAsync(ms);
    void phone.reportNetworkFailure();
    await vi.advanceTimersByTimeAsync(0);
    // A race probes all three origins, so three calls make one race.
    return phone.server.calls("help.getConfig").length / 3;
  };
  // The reports fall at 0, 1000, 29,999 and 30,000 ms: the second joins the race still running,
  // the third meets the cooldown, the fourth starts a new race.
  expect([
    await racesAfter(0),
    await racesAfter(1000),
    await racesAfter(28_999),
    await racesAfter(1),
  ]).toEqual([1, 1, 1, 2]);
});

it("a read is sent again on the new origin, a write is not", async () => {
  const { apiTransport, server } = await phoneWith({ [FALLBACK]: 10 });
  const outcomes = Promise.allSettled([
    apiTransport.post("/api/account.checkPin", { pin: "1234" }),
    apiTransport.get("/api/account.getPin"),
  ]);
  await vi.advanceTimersByTimeAsync(100);
  expect((await outcomes).map(({ status }) => status)).toEqual(["rejected", "fulfilled"]);
  expect(server.calls("account.checkPin")).toHaveLength(1);
  // The switch itself reloads the app config, and does so from the new origin.
  expect(server.calls("help.getAppConfig")[0]?.url).toContain(FALLBACK);
});

it("returns to the primary at the hourly check, but not in the background", async () => {
  const delays: Record<string, number> = { [FALLBACK]: 0 };
  const phone = await phoneWith(delays);
  void phone.reportNetworkFailure();
  await vi.advanceTimersByTimeAsync(10);
  delays[PRIMARY] = 0;

  phone.testPlatform.appState.set("background");
  await vi.advanceTimersByTimeAsync(3 * 3_600_000);
  expect(phone.getApiBaseUrl()).toBe(FALLBACK);

  // Down again at the moment of return, so the check forced by the foreground fails and only an
  // hourly one can bring the primary back.
  delete delays[PRIMARY];
  phone.testPlatform.appState.set("active");
  await vi.advanceTimersByTimeAsync(10);
  delays[PRIMARY] = 0;
  // An hourly tick can fall just under an hour after that forced check and is then skipped, so
  // there is time for a second.
  await vi.advanceTimersByTimeAsync(2 * 3_600_000);
  expect(phone.getApiBaseUrl()).toBe(PRIMARY);
});
