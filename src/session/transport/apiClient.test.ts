/*
 * Runs the API client against a scripted server and checks what goes over the wire, what is cached
 * and what becomes of the tokens. Each test signs in on a phone of its own, sets the answers that
 * the server will give in order, and then looks at the recorded calls and the stored tokens. Many
 * tests change the account at an awkward moment, from inside a server answer or a storage call,
 * because an answer belongs only to the sign-in that asked for it.
 */
import { describe, expect, it, vi } from "vitest";
import { later, ok, refusal, scriptedPhone } from "../../../tests/support/scriptedPhone";
import type { ScriptedAnswer } from "../../platform/testing";

const UNAUTHORIZED = refusal(401, "UNAUTHORIZED");
const RENEWED = ok({ tokens: { accessToken: "access-2", refreshToken: "refresh-2" }, deviceRole: "primary" });

async function signedIn() {
  const phone = await scriptedPhone({
    // The two stores stay whole modules because later tests replace one function on them with a
    // spy. The other modules are spread, so their functions are called on the phone directly.
    load: async () => ({
      credentialStore: await import("../../platform/credentialStore"),
      sealedItems: await import("../../platform/sealedItems"),
      ...(await import("./httpCache")),
      ...(await import("./hooks")),
      ...(await import("./pts")),
      ...(await import("./tokenStorage")),
      ...(await import("../config/updateStore")),
      ...(await import("../../foundation/diagnostics/diagLog")),
    }),
  });
  await phone.signIn();
  // A plain read that needs a sign-in, used wherever a test just needs a call that can meet a 401.
  return { ...phone, getPin: () => phone.apiTransport.get("/api/account.getPin") };
}

describe("a request", () => {
  it("carries the client's headers, and the fingerprint only to a sign-in", async () => {
    const { authApi, server } = await signedIn();
    await authApi.sendCode("a@zuna.test");
    await authApi.signIn({ login: "anna", password: "secret", deviceId: "d" });

    const { headers } = server.calls("auth.sendCode")[0]!;
    expect(headers).toMatchObject({
      authorization: "Bearer access-anna",
      "x-app-lang": "ru",
      "x-app-country": "RU",
      "x-app-store": "direct",
      "x-app-build": "1",
    });
    // The code request goes out before the sign-in and must not reveal the fingerprint, which is
    // 64 hex digits.
    expect(headers).not.toHaveProperty("x-app-hardware");
    expect(server.calls("auth.signIn")[0]?.headers["x-app-hardware"]).toMatch(/^[0-9a-f]{64}$/);
  });

  it("carries no token after a sign-out, though one was refreshed before", async () => {
    const phone = await signedIn();
    phone.server.on("auth.refreshAuthorization", RENEWED);
    // The refresh puts a second token in place, so the test also catches one that is remembered
    // outside the store and outlives the sign-out.
    await phone.refreshAuthorizationNow();
    await phone.auth().clearAuth();
    await phone.authApi.sendCode("b@zuna.test");
    expect(phone.server.calls("auth.sendCode")[0]?.headers).not.toHaveProperty("authorization");
  });

  it("is logged once and without its PIN, also when it is sent again", async () => {
    const phone = await signedIn();
    phone.setDiagLogEnabled(true);
    phone.server.on("auth.refreshAuthorization", RENEWED);
    // The 401 causes a refresh and a second sending, which gets the 400. The log must hold one
    // line for both, with the final status and the PIN masked.
    phone.server.on("account.checkPin", UNAUTHORIZED, refusal(400, "ACCOUNT_PIN_INVALID"));
    await expect(phone.apiTransport.post("/api/account.checkPin", { pin: "4711" })).rejects.toThrow();

    // The lines are read straight from the platform, so what is still buffered has to be written
    // first.
    phone.flushDiagLog();
    expect(phone.testPlatform.diagLog.lines.filter((line) => line.includes("checkPin"))).toEqual([
      expect.stringMatching(/POST \/api\/account.checkPin \{pin:\*\*\*\} → 400 \d+ms ACCOUNT_PIN_INVALID$/),
    ]);
  });

  it("succeeds even when the sink of its pts throws", async () => {
    const phone = await signedIn();
    // The sink throws as soon as it is called. If that error escaped, the removal below would
    // reject.
    const sink = vi.fn(() => expect.unreachable());
    phone.setPtsSink(sink);
    phone.server.on("account.resetAuthorization", ok({ pts: "7" }));
    await phone.devicesApi.remove("tablet");
    expect(sink).toHaveBeenCalledWith("7");
  });

  it("passes on what a refusal says about this device and this build", async () => {
    const phone = await signedIn();
    const update = { storeUrl: "https://store.test", minBuild: 9 };
    // The answers are used in order: the first read learns that the device is pending, the second
    // that the build is too old. Both calls still fail, and the news reaches the stores besides.
    phone.server.on(
      "account.getPin",
      refusal(403, "DEVICE_PENDING"),
      refusal(426, "UPGRADE_REQUIRED", update),
    );
    await expect(phone.getPin()).rejects.toThrow("403");
    await expect(phone.getPin()).rejects.toThrow("426");
    expect(phone.auth().deviceRole).toBe("pending");
    expect(phone.useUpdateStore.getState().upgradeSignal).toEqual(update);
  });
});

describe("a conditional read", () => {
  it("is answered from the cache, by its parameters in any order", async () => {
    const { apiTransport, server } = await signedIn();
    const path = "/api/langpack.getDifference";
    // The second answer has no body, so its data can only come from the cache. The third belongs
    // to other parameters and must be asked without an ETag.
    server.on("langpack.getDifference", ok({ version: 1 }, { ETag: "e1" }), { status: 304 }, ok());
    await apiTransport.get(path, { params: { lang: "ru", fromVersion: 0 } });
    const again = await apiTransport.get(path, { params: { fromVersion: 0, lang: "ru" } });
    await apiTransport.get(path, { params: { lang: "en", fromVersion: 0 } });

    // The caller sees the status 304 together with the body stored by the first call.
    expect(again).toMatchObject({ status: 304, data: { version: 1 } });
    const etags = server.calls("langpack.getDifference").map(({ headers }) => headers["if-none-match"]);
    expect(etags).toEqual([undefined, "e1", undefined]);
  });

  it("is asked again without the ETag when the cache was emptied meanwhile", async () => {
    const { devicesApi, server, clearHttpCache } = await signedIn();
    // This handler answers both the conditional request and its repeat. It empties the cache
    // before its 304, which leaves the client without a body to return, and gives the new list
    // only when no ETag is sent.
    server.on("account.getAuthorizations", ok(["old"], { etag: "e1" }), ({ headers }) => {
      clearHttpCache();
      return headers["if-none-match"] ? { status: 304 } : ok(["new"]);
    });
    await devicesApi.list();
    expect((await devicesApi.list()).data).toEqual(["new"]);
  });

  it("gives up on a server that answers 304 to everything", async () => {
    const { devicesApi, server } = await signedIn();
    // Nothing is cached, so a 304 has no body to stand for. The repeat gets a 304 too, and the
    // call must end there: a third request would meet the success and hide the loop.
    server.on("account.getAuthorizations", { status: 304 }, { status: 304 }, ok());
    await expect(devicesApi.list()).rejects.toThrow("304");
  });
});

describe("the token refresh", () => {
  it("runs once for all calls that meet a 401, and all go out again with the new token", async () => {
    const phone = await signedIn();
    const refresh = later<ScriptedAnswer>();
    phone.server.on("auth.refreshAuthorization", refresh.promise);
    // The answer depends on the token, so the calls succeed only if they are sent again with the
    // new one.
    phone.server.on("account.getPin", ({ headers }) =>
      headers.authorization === "Bearer access-2" ? ok() : UNAUTHORIZED,
    );
    const calls = Promise.all([phone.getPin(), phone.getPin(), phone.getPin()]);
    // The refresh is held open until it has reached the server, so that the calls refused
    // meanwhile have one to share.
    await vi.waitUntil(() => phone.server.calls("auth.refreshAuthorization").length);
    refresh.resolve(RENEWED);
    await calls;

    const [request, ...others] = phone.server.calls("auth.refreshAuthorization");
    expect(others).toEqual([]);
    // The refresh must not carry the access token that has just been refused.
    expect(request?.headers).not.toHaveProperty("authorization");
    expect(await phone.readRefreshToken()).toBe("refresh-2");
  });

  it("is tried once for a call, and never for a failed sign-in", async () => {
    const { server, getPin, authApi } = await signedIn();
    server.on("auth.refreshAuthorization", RENEWED);
    // The read is refused with the new token as well, so a client that refreshed after each 401
    // would go on without end.
    server.on("account.getPin", UNAUTHORIZED);
    server.on("auth.signIn", UNAUTHORIZED);
    await expect(getPin()).rejects.toThrow("401");
    await expect(authApi.signIn({ login: "anna", password: "wrong", deviceId: "d" })).rejects.toThrow("401");
    // The one refresh belongs to the read. The failed sign-in adds none, since its 401 speaks of
    // the password and not of a token.
    expect(server.calls("auth.refreshAuthorization")).toHaveLength(1);
  });

  // Only the 401 and the 403 say that the session is over. After the others it may still be valid,
  // and ending it would sign the user out for a fault of the server, the clock or the line.
  it.each<[string, ScriptedAnswer, boolean]>([
    ["a 401", UNAUTHORIZED, true],
    ["a 403", refusal(403, "SESSION_REVOKED"), true],
    ["a 500", refusal(500, "INTERNAL"), false],
    ["a 429", refusal(429, "FLOOD_WAIT"), false],
    ["a second stale proof", refusal(400, "SESSION_PROOF_STALE", { serverTime: 1 }), false],
    ["no answer", "network", false],
  ])("answered by %s ends the session or keeps it", async (_, answer, ends) => {
    const phone = await signedIn();
    const onFailure = vi.fn();
    phone.setAuthFailureHandler(onFailure);
    phone.server.on("account.getPin", UNAUTHORIZED);
    phone.server.on("auth.refreshAuthorization", answer);
    // The read fails in every row, since no new token arrives. The rows differ only in whether the
    // handler is told.
    await expect(phone.getPin()).rejects.toThrow();
    expect(onFailure).toHaveBeenCalledTimes(ends ? 1 : 0);
  });

  it("gives up on a hung connection after a minute, keeps the session and can run again", async () => {
    const phone = await signedIn();
    // The second call must start a refresh of its own. If the failed one were still remembered as
    // running, the call would share its failure.
    phone.server.on("auth.refreshAuthorization", "timeout", RENEWED);
    await expect(phone.refreshAuthorizationNow()).rejects.toThrow("timeout of 60000ms");
    await phone.refreshAuthorizationNow();
    expect(await phone.readAccessToken()).toBe("access-2");
  });

  it("takes a locked credential store for locked, not for empty", async () => {
    const phone = await signedIn();
    const onFailure = vi.fn();
    phone.setAuthFailureHandler(onFailure);
    phone.testPlatform.credentials.locked = true;
    // The error has to come through as it is. Taken for a missing refresh token, the lock would
    // look like the end of the session.
    await expect(phone.refreshAuthorizationNow()).rejects.toMatchObject({ code: "LOCKED" });
    expect(onFailure).not.toHaveBeenCalled();

    phone.testPlatform.credentials.locked = false;
    // Now the store locks while the answer is on its way. The answer brings no new refresh token,
    // and the refresh must still succeed and leave the access token readable.
    phone.server.on("auth.refreshAuthorization", () => {
      phone.testPlatform.credentials.locked = true;
      return ok({ tokens: { accessToken: "access-2" } });
    });
    await phone.refreshAuthorizationNow();
    expect(await phone.readAccessToken()).toBe("access-2");
  });

  it.each([
    ["a success", "a sign-out", RENEWED, undefined],
    ["a success", "another sign-in", RENEWED, "boris"],
    ["a refusal", "another sign-in", refusal(401, "UNAUTHORIZED", { reason: "account_deleted" }), "boris"],
  ])("ignores %s that arrives after %s", async (_answer, _event, answer, nextUser) => {
    const phone = await signedIn();
    // The account changes inside the server's handler, so the answer was asked for by one session
    // and arrives in another, or in none.
    phone.server.on("auth.refreshAuthorization", async () => {
      await phone.auth().clearAuth();
      if (nextUser) await phone.signIn(nextUser);
      return answer;
    });
    await expect(phone.refreshAuthorizationNow()).rejects.toMatchObject({ name: "SessionChangedError" });

    // The refusal names a deleted account, which is Anna's. Its reason must not be shown to Boris.
    expect(phone.auth().sessionEndReason).toBeNull();
    expect(await phone.readAccessToken()).toBe(nextUser ? "access-boris" : null);
    // After a mere sign-out nextUser is undefined, and so is a refresh token that is not there. A
    // missing access token reads as null instead.
    expect(await phone.readRefreshToken()).toBe(nextUser && "refresh-boris");
  });

  // Anna's row shows that it is the sign-in that counts and not the user: even the same person's
  // next session must not inherit the call.
  it.each(["boris", "anna"])("never carries a call over into the next sign-in, of %s", async (next) => {
    const phone = await signedIn();
    const switchAccounts = async () => {
      await phone.auth().clearAuth();
      await phone.signIn(next);
      return UNAUTHORIZED;
    };
    phone.server.on("auth.refreshAuthorization", RENEWED);
    // A repeat would be accepted by the second answer and would set the PIN in the new session, so
    // the number of calls is checked as well.
    phone.server.on("account.setPin", switchAccounts, ok());
    await expect(phone.apiTransport.post("/api/account.setPin", { pin: "4711" })).rejects.toThrow(
      "signed out",
    );
    expect(phone.server.calls("account.setPin")).toHaveLength(1);
  });

  it("leaves no late answer where the next account would take it for its own", async () => {
    const phone = await signedIn();
    const late = later<ScriptedAnswer>();
    // Both answers have the same ETag. If Anna's late list were cached, Boris's request would send
    // that ETag and could be answered with her devices.
    phone.server.on("account.getAuthorizations", late.promise, ok([], { etag: "e1" }));
    const listing = phone.devicesApi.list();
    await vi.waitUntil(() => phone.server.calls("account.getAuthorizations").length);
    await phone.auth().clearAuth();
    await phone.signIn("boris");
    // The answer is released only after Boris has signed in, when the cache is already his.
    late.resolve(ok(["Anna's phone"], { etag: "e1" }));
    await expect(listing).rejects.toThrow("signed out");

    await phone.devicesApi.list();
    const [, borisCall] = phone.server.calls("account.getAuthorizations");
    expect(borisCall?.headers).not.toHaveProperty("if-none-match");
  });

  it("sends no call with the token of whoever signed in before it left", async () => {
    const phone = await signedIn();
    const { getSealedItem } = phone.sealedItems;
    // The account changes while the token is being read, and the read then finds Boris's token.
    // The client has to notice this after the read, or Anna's call would go out in his name.
    vi.spyOn(phone.sealedItems, "getSealedItem").mockImplementationOnce(async (key) => {
      await phone.auth().clearAuth();
      await phone.signIn("boris");
      return getSealedItem(key);
    });
    await expect(phone.getPin()).rejects.toThrow("signed out");
    expect(phone.server.calls("account.getPin")[0]?.headers).not.toHaveProperty("authorization");
  });

  it("does not undo a sign-out that begins while its tokens are being stored", async () => {
    const phone = await signedIn();
    // Two signals hold the refresh at a known point: the first tells that the storing has begun,
    // the second lets it go on.
    const [storing, goOn] = [later(), later()];
    const { setCredential } = phone.credentialStore;
    vi.spyOn(phone.credentialStore, "setCredential").mockImplementationOnce(async (...entry) => {
      storing.resolve();
      await goOn.promise;
      return setCredential(...entry);
    });
    phone.server.on("auth.refreshAuthorization", RENEWED);
    const refresh = phone.refreshAuthorizationNow();
    await storing.promise;

    // The sign-out starts while the write is held. If it did not wait, it would clear the stores
    // first and the write would then put a token back.
    const signOut = phone.auth().clearAuth({ notifyServer: false });
    // Long enough for a sign-out that does not wait to get ahead.
    setTimeout(goOn.resolve, 50);
    await Promise.all([refresh, signOut]);
    // Both tokens are checked because they are kept in different places and could be left behind
    // separately.
    expect([await phone.readAccessToken(), await phone.readRefreshToken()]).toEqual([null, undefined]);
  });

  it("drops the stored session itself when no auth store listens", async () => {
    const phone = await signedIn();
    // Without a handler there is nobody to tell, so the client must remove both tokens by itself
    // once the refresh is refused.
    phone.setAuthFailureHandler(null);
    phone.server.on("account.getPin", UNAUTHORIZED);
    phone.server.on("auth.refreshAuthorization", UNAUTHORIZED);
    await expect(phone.getPin()).rejects.toThrow("401");
    expect([await phone.readAccessToken(), await phone.readRefreshToken()]).toEqual([null, undefined]);
  });

  it.each<[string, number, ScriptedAnswer, boolean]>([
    ["a token with time left as it is", 90, RENEWED, false],
    ["a new token for one that is about to expire", 20, RENEWED, true],
    ["the old token when there is no new one", 20, "network", false],
  ])("gives the hub %s", async (_, secondsLeft, answer, isRenewed) => {
    const phone = await signedIn();
    // The expiry is in seconds, as JWT claims have it. The odd subject puts "_" and "-" into the
    // encoded text, which plain base64 does not know, so the test also covers the decoding of the
    // URL-safe alphabet.
    const claims = Buffer.from(JSON.stringify({ exp: Date.now() / 1000 + secondsLeft, sub: "???>>>" }));
    const token = `header.${claims.toString("base64url")}.signature`;
    await phone.writeAccessToken(token);
    phone.server.on("auth.refreshAuthorization", answer);
    // With 90 seconds left the token is given out unchanged, with 20 it is renewed first. When
    // that fails, the old one is still returned instead of an error, as it is valid for a little
    // longer.
    expect(await phone.getFreshAccessToken()).toBe(isRenewed ? "access-2" : token);
  });
});
