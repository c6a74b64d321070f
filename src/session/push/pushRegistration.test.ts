/*
 * Runs push registration against a scripted phone and server, with the HMS plugin replaced by one
 * whose events and getToken the tests control. phoneWith puts the mock in place, loads the modules
 * and returns the phone with a view of the registrations sent. The first group looks at the
 * account.registerDevice requests: how many there are, when they are repeated and what they carry.
 * The second looks at the provider, token and diagnostics that resolvePushRegistration comes to.
 */
import { afterEach, describe, expect, it, onTestFinished, vi } from "vitest";
import { later, ok, refusal, scriptedPhone } from "../../../tests/support/scriptedPhone";
import type { HmsPlugin } from "../../platform/hmsPush";

type Emit = { token(event: unknown): void; error(event: unknown): void };

// Runs after a failed test too, so neither fake timers nor the mocked module reach the next one.
afterEach(() => {
  vi.useRealTimers();
  vi.doUnmock("../../platform/hmsPush");
});

/**
 * The host is what the mocked getAvailablePushService answers. getToken plays the plugin's request
 * and is handed emit, so it can deliver an event while the request is being made; by default it
 * yields nothing.
 */
async function phoneWith(
  host: string,
  getToken: (emit: Emit) => Promise<unknown> | undefined = () => undefined,
) {
  // These stubs stand only until the code subscribes, when subscribe puts the real listener in
  // their place. A getToken must therefore call through emit and not keep a function taken from it
  // earlier.
  const emit: Emit = { token: vi.fn(), error: vi.fn() };
  const remove = vi.fn();
  const subscribe = (name: keyof Emit) => (listener: (event: unknown) => void) => {
    emit[name] = listener;
    return { remove };
  };
  const plugin: HmsPlugin = {
    instanceId: { getToken: () => getToken(emit), deleteToken: vi.fn(), getAAID: async () => "aaid" },
    events: { onTokenReceived: subscribe("token"), onTokenError: subscribe("error") },
  };
  // doMock is not hoisted and affects only later imports, so it has to come before the dynamic
  // imports in load.
  vi.doMock("../../platform/hmsPush", () => ({
    HmsAvailability: { get: () => ({ getAvailablePushService: async () => host }) },
    loadHmsPlugin: () => plugin,
  }));
  const phone = await scriptedPhone({
    load: async () => ({ ...(await import("./pushRegistration")), ...(await import("./pushToken")) }),
  });
  // An HONOR phone prefers HMS when the host has both services, and the expected diagnostics name
  // this vendor.
  phone.testPlatform.device.set({ manufacturer: "HONOR" });
  return {
    ...phone,
    remove,
    sent: () => phone.server.calls("account.registerDevice").map(({ data }) => data),
  };
}

describe("a registration", () => {
  it("with a token is sent once, and again after a change or a reset", async () => {
    const phone = await phoneWith("FCM");
    await phone.signIn();
    await phone.upsertPushRegistration();
    // Signing in has already sent this registration, so the explicit call finds the same key and
    // sends nothing.
    expect(phone.sent()).toHaveLength(1);

    phone.testPlatform.device.set({ brand: "Samsung", model: "SM-A515F" });
    await phone.upsertPushRegistration();
    phone.resetPushRegistration();
    // The reset forgets the key, and the two simultaneous calls share one job, so together they
    // add a single request.
    await Promise.all([phone.upsertPushRegistration(), phone.upsertPushRegistration()]);
    expect(phone.sent().slice(1)).toMatchObject([
      { deviceName: "Samsung SM-A515F" },
      { push: { type: "pushFcm" } },
    ]);
  });

  it("without a token is sent every time and says why", async () => {
    const phone = await phoneWith("NONE");
    phone.testPlatform.pushToken.fail(Object.assign(new Error("no services"), { code: "MISSING" }));
    await phone.signIn();
    await phone.upsertPushRegistration();
    const expected = { push: null, pushDiagnostics: "host=NONE vendor=HONOR выбран=Fcm Fcm=ошибка:MISSING" };
    // One comes from signing in and one from the explicit call: without a token no key is
    // remembered.
    expect(phone.sent()).toMatchObject([expected, expected]);
  });

  it("is repeated until the server answers, for each token", async () => {
    const phone = await phoneWith("FCM");
    const failure = refusal(500, "INTERNAL_ERROR");
    // The answers are used up in order: two refusals and a success make three requests, the first
    // of them from signing in. The renewed token then takes one refusal and one success, five in
    // all.
    phone.server.on("account.registerDevice", failure, failure, ok(), failure, ok());
    await phone.signIn();
    onTestFinished(phone.keepPushRegistered(Promise.resolve()));
    const sentTimes = (times: number) => vi.waitFor(() => expect(phone.sent()).toHaveLength(times), 5000);

    await sentTimes(3);
    phone.testPlatform.pushToken.refresh("new");
    await sentTimes(5);
    expect(phone.sent().at(-1)).toMatchObject({ push: { token: "new" } });
  });

  it("tells of a token that was renewed while the former one was on its way", async () => {
    const phone = await phoneWith("FCM");
    await phone.signIn();
    onTestFinished(phone.keepPushRegistered(Promise.resolve()));
    // Holding this answer back keeps the registration of "former" under way while "new" arrives.
    // If the renewal merely joined the running job, the server would never hear of "new".
    const answer = later<ReturnType<typeof ok>>();
    phone.server.on("account.registerDevice", answer.promise, ok());
    const lastToken = (token: string) =>
      vi.waitFor(() => expect(phone.sent().at(-1)).toMatchObject({ push: { token } }), 5000);

    phone.testPlatform.pushToken.refresh("former");
    await lastToken("former");
    phone.testPlatform.pushToken.refresh("new");
    answer.resolve(ok());
    await lastToken("new");
  });

  it("uses the session's device id, which then becomes the phone's", async () => {
    const phone = await phoneWith("FCM");
    const [first, second] = await Promise.all([phone.getOrCreateDeviceId(), phone.getOrCreateDeviceId()]);
    expect(second).toBe(first);

    // The middle part of the access token is Base64 of JSON, and its did field is the device id
    // expected below.
    await phone.signIn(`anna.${btoa('{"did":"of-session"}')}.signature`);
    expect(phone.sent()).toMatchObject([{ deviceId: "of-session" }]);
    expect(await phone.getOrCreateDeviceId()).toBe("of-session");
  });
});

describe("the HMS token", () => {
  // In the event rows void makes the request itself yield nothing, so the event alone decides. The
  // last column is the end of the diagnostics.
  it.each<[string, (emit: Emit) => Promise<unknown> | undefined, string | null, string]>([
    ["an event", (emit) => void emit.token({ result: "t" }), "t", "ok"],
    ["the request's result", async () => ({ token: "t" }), "t", "ok"],
    ["an empty event", (emit) => void emit.token(""), null, "событие пришло без токена aaid=есть"],
    ["an error event", (emit) => void emit.error({ code: 7 }), null, 'ошибка HMS: {"code":7} aaid=есть'],
    ["a rejection", () => Promise.reject(new Error("no")), null, "getToken отклонён: no aaid=есть"],
  ])("is decided by %s", async (_, getToken, pushToken, reason) => {
    const phone = await phoneWith("HMS", getToken);
    expect(await phone.resolvePushRegistration()).toEqual({
      provider: "Hms",
      pushToken,
      diagnostics: `host=HMS vendor=HONOR выбран=Hms Hms=${reason}`,
    });
    // Both listeners, for tokens and for errors, are removed however the attempt ended.
    expect(phone.remove).toHaveBeenCalledTimes(2);
  });

  it("is given up after ten seconds for the other service, where the phone has both", async () => {
    // An empty result does not settle the HMS attempt, so only the timeout can end it.
    const phone = await phoneWith("BOTH", async () => "");
    // Time is faked after the phone is set up but before the attempt starts its timer, so the ten
    // seconds pass at once.
    vi.useFakeTimers();
    const resolution = phone.resolvePushRegistration();
    await vi.advanceTimersByTimeAsync(10_000);
    expect(await resolution).toMatchObject({
      provider: "Fcm",
      diagnostics: expect.stringMatching(/Hms=таймаут 10000мс .* Fcm=ok$/),
    });
  });
});
