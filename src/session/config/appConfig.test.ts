/*
 * Checks how a raw configuration is merged, kept on the device and reloaded. The first tests call
 * the merge directly. The others run the stores on a scripted phone, whose server gives the listed
 * answers in turn, so the order of the loads decides which answer each one meets.
 */
import { expect, it, vi } from "vitest";
import { ok, refusal, scriptedPhone } from "../../../tests/support/scriptedPhone";
import { DEFAULT_APP_CONFIG, mergeAppConfig } from "./appConfig";

it.each([0, -5, "45", Number.POSITIVE_INFINITY, null])(
  "a timeout of %s falls back to the default",
  (value) => {
    expect(mergeAppConfig({ callRingTimeoutSec: value })).toEqual(DEFAULT_APP_CONFIG);
  },
);

it("takes from a damaged configuration what is sound", () => {
  // One bad member does not spoil its neighbours. The pause "a" stays because a null end is
  // allowed, while the others lack a start, end in a number or are no record. `minBuild` -1 turns
  // into 0, and `update` is still a record because one was sent.
  const config = mergeAppConfig({
    otpTtlSec: 45,
    mapProvider: "",
    features: { location: true, signUp: "no", phoneVerificationMethods: ["sms", 5, null] },
    streaks: { pauses: [{ from: "a", to: null }, { to: "b" }, { from: "c", to: 1 }, null] },
    update: { minBuild: -1, storeUrl: 7 },
    unheardOf: true,
  });
  expect(config).toEqual({
    ...DEFAULT_APP_CONFIG,
    otpTtlSec: 45,
    features: { ...DEFAULT_APP_CONFIG.features, location: true, phoneVerificationMethods: ["sms"] },
    streaks: { ...DEFAULT_APP_CONFIG.streaks, pauses: [{ from: "a", to: null }] },
    update: { minBuild: 0, recommendedBuild: 0, storeUrl: "" },
  });
});

it("a stored configuration counts until the server has answered", async () => {
  const phone = await scriptedPhone({ load: () => import("../../platform/keyValueStore") });
  const store = phone.useAppConfigStore.getState;
  const hydrateFrom = (config: object) =>
    phone.setItem("appConfig", JSON.stringify(config)).then(store().hydrate);
  phone.server.on("help.getConfig", "network");
  phone.server.on("help.getAppConfig", refusal(500, "INTERNAL"), ok({ config: { moodMaxHours: 2 } }));

  // The first load is refused, so the stored 1 stays in force. The second brings 2, and a later
  // read of a stored 3 must not replace what the server said.
  await hydrateFrom({ moodMaxHours: 1 });
  await store().load();
  expect(store()).toMatchObject({ known: true, config: { moodMaxHours: 1 } });
  await store().load();
  await hydrateFrom({ moodMaxHours: 3 });
  expect(store().config.moodMaxHours).toBe(2);
});

it("a load clears a refusal of this build only if it began after it", async () => {
  const phone = await scriptedPhone({ load: () => import("./updateStore") });
  phone.server.on("help.getConfig", refusal(426, "UPGRADE_REQUIRED"), ok());
  // This load takes its epoch before the refusal is noted, so it may not clear the signal. The
  // next load starts from the raised epoch and may.
  await phone.reloadAppConfig();
  expect(phone.useUpdateStore.getState().upgradeSignal).not.toBeNull();
  await phone.reloadAppConfig();
  expect(phone.useUpdateStore.getState().upgradeSignal).toBeNull();
});

it("every higher version reloads the configuration, and all but the first make the limits stale", async () => {
  const { server, apiTransport, useLimitsStore } = await scriptedPhone();
  const isStaleAfter = async (version: string) => {
    server.on("account.getPin", { status: 400, headers: { "x-config-version": version } });
    // The version comes with a refused request, so failed answers count as well.
    await expect(apiTransport.get("/api/account.getPin")).rejects.toThrow();
    return useLimitsStore.getState().stale;
  };
  // The first "5" only sets the baseline. The second 5 and the 4 are not higher, and "6.5" and ""
  // are not whole numbers in digits.
  for (const version of ["5", "5", "4", "6.5", ""]) expect(await isStaleAfter(version)).toBe(false);
  expect(await isStaleAfter("7")).toBe(true);
  // The reload is started without being awaited, so the calls have to be polled for.
  await vi.waitFor(() =>
    expect(server.calls("help.getAppConfig").map(({ params }) => params.v)).toEqual([5, 7]),
  );
});
