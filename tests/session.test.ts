/*
 * Follows a session through restarts, refreshes, lost networks, replacement and sign-out, with
 * phones running against a backend that is new for each test. `start` launches the app under a
 * name, and starting that name again stands for a restart which finds what was stored before.
 * `startSignedUp` adds an account and puts data in the places that a sign-out may have to clear.
 * From there the tests shift the backend's clock to make tokens expire, reroute the two origins or
 * end sessions through `backend.control`. They then look at the auth state and at the names that
 * `accountData` lists.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { startTestBackend, type TestBackend } from "./support/backend";
import { startPhone, stopPhones } from "./support/phone";
import { signIn, signUp } from "./support/signIn";

const PRIMARY = "https://api.zuna.test";
const FALLBACK = "https://spare.zuna.test";
/** Beyond both the life of an access token and the window in which a proof counts as fresh. */
const HOUR_MS = 3_600_000;

let backend: TestBackend;

beforeEach(async () => {
  backend = await startTestBackend();
});

afterEach(async () => {
  // Phones stop first, so that none is still calling a backend that is going down.
  stopPhones();
  await backend.stop();
});

const eventually = (check: () => unknown) => vi.waitFor(check, { timeout: 15_000 });

/** Both origins lead to the one backend, and the phone keeps a real chat database. */
function start(name: string, { primaryIsDown = false } = {}) {
  return startPhone(name, {
    build: { API_BASE_URL: PRIMARY, API_FALLBACK_URLS: FALLBACK },
    // The app's modules are imported in here because a static import at the top would give all
    // phones of this file one and the same instance.
    async load() {
      const { testPlatform } = await import("../src/platform/testing");
      const { bindSessionPorts } = await import("../src/session/ports");
      const { chatDbLazy, closeDb, deleteDbFor } = await import("../src/chatdata/db/handle");
      const { mediaPathFor, removeAccountMedia } = await import("../src/chatdata/files/mediaDirectory");
      const { whenSignedOut } = await import("../src/session/account/signOut");
      const { readRefreshToken } = await import("../src/session/transport/tokenStorage");
      // A route of `null` makes the origin unreachable.
      testPlatform.network.route(PRIMARY, primaryIsDown ? null : backend.origin);
      testPlatform.network.route(FALLBACK, backend.origin);
      bindSessionPorts({ closeDb, deleteDbFor, removeAccountMedia });
      return { chatDb: chatDbLazy, mediaPathFor, whenSignedOut, readRefreshToken };
    },
  });
}

type App = Awaited<ReturnType<typeof start>>;

/** A new account whose session key is bound, with something in each place where an account keeps data. */
async function startSignedUp(name: string) {
  const phone = await start(name);
  const userId = await signUp(phone, backend, "annushka");
  // The key may be bound only after `signUp` has returned. The tests go on to refresh, restart or
  // sign out, so they wait for it here.
  await eventually(() => expect(phone.testPlatform.kv.dump()).toHaveProperty(["sessionKey.bound"]));
  await phone.chatDb.setKv("draft", "see you");
  await phone.useLimitsStore.getState().refresh();
  phone.testPlatform.files.put(await phone.mediaPathFor("chat", "photo", "jpg"), "picture");
  return { ...phone, userId };
}

/** The names of all that the phone stores, but for what belongs to the device rather than to an account. */
function accountData({ testPlatform: { kv, credentials, files } }: App): string[] {
  // Whole names are matched, with anything allowed after `endpoint:`. All other names count as
  // account data, so a new item of the device has to be added here, or the tests that expect an
  // empty list fail.
  const ofTheDevice = /^(appConfig|appServerConfig|endpoint:.*|com\.dozezer\.deviceid)$/;
  const names = [...Object.keys(kv.dump()), ...Object.keys(credentials.dump()), ...files.tree()];
  return names.filter((name) => !ofTheDevice.test(name));
}

it("a session outlives a restart and its token, on a phone whose clock is an hour behind", async () => {
  const { userId, auth } = await startSignedUp("restarted");
  // Only the server's clock moves, which leaves the phone an hour behind and its access token
  // expired.
  await backend.shiftClock(HOUR_MS);

  const phone = await start("restarted");
  expect(phone.auth()).toMatchObject({ user: { id: userId }, deviceRole: "primary" });
  expect(await phone.chatDb.getKv("draft")).toBe("see you");
  expect((await phone.devicesApi.list()).data).toMatchObject([{ isCurrent: true, hasPushToken: true }]);
  // `auth` still belongs to the phone before the restart, so this compares the old token with the
  // one fetched since.
  expect(phone.testPlatform.kv.dump().accessToken).not.toBe(auth().accessToken);
  // The second request is answered with 304, and the caller must still get the list.
  expect(await phone.devicesApi.list()).toMatchObject({ status: 304, data: [{ isCurrent: true }] });
});

it("a refresh token is worthless without the device's key", async () => {
  const phone = await startSignedUp("robbed");
  // Without the native module the phone still has its refresh token but can no longer prove that
  // it holds the key.
  phone.testPlatform.native.set("SessionKey", null);
  await expect(phone.refreshAuthorizationNow()).rejects.toMatchObject({
    response: { data: { error: "SESSION_PROOF_REQUIRED" } },
  });
  await phone.whenSignedOut();
  expect(phone.auth().user).toBeNull();
});

it("a phone that loses the network stays signed in, comes back on another origin and returns home", async () => {
  const offline = await startSignedUp("travelling");
  await backend.shiftClock(HOUR_MS);
  for (const origin of [PRIMARY, FALLBACK]) offline.testPlatform.network.route(origin, null);
  // An error without a response status means that no server answered. Such a failure must not sign
  // the user out, unlike a refusal.
  await expect(offline.devicesApi.list()).rejects.not.toHaveProperty("response.status");
  await expect(offline.refreshAuthorizationNow()).rejects.not.toHaveProperty("response.status");
  expect([offline.getApiBaseUrl(), offline.auth().user?.id]).toEqual([PRIMARY, offline.userId]);

  const moved = await start("travelling", { primaryIsDown: true });
  expect((await moved.devicesApi.list()).data).toHaveLength(1);
  expect(moved.getApiBaseUrl()).toBe(FALLBACK);

  const phone = await start("travelling", { primaryIsDown: true });
  // No API call is made on this start, so getting the endpoint ready must by itself lead to the
  // fallback.
  await phone.whenEndpointReady();
  expect(phone.getApiBaseUrl()).toBe(FALLBACK);
  phone.testPlatform.network.route(PRIMARY, backend.origin);
  // The app is sent to the background and back within the check, so each retry gives it another
  // occasion to return to the primary origin.
  await eventually(() => {
    phone.testPlatform.appState.set("background");
    phone.testPlatform.appState.set("active");
    expect(phone.getApiBaseUrl()).toBe(PRIMARY);
  });
});

it("a phone replaced by another is told why, and keeps its history for the next sign-in", async () => {
  const phone = await startSignedUp("old");
  const next = await start("new");
  await signIn(next, "annushka");
  await backend.control("session", {
    userId: phone.userId,
    deviceId: await next.getOrCreateDeviceId(),
    role: "primary",
  });

  await expect(phone.devicesApi.list()).rejects.toThrow("403");
  await phone.whenSignedOut();
  expect(phone.auth()).toMatchObject({ user: null, sessionEndReason: "replaced" });

  // The new phone signs out before the old one signs in again with the same account.
  await next.auth().clearAuth();
  await signIn(phone, "annushka");
  expect(await phone.chatDb.getKv("draft")).toBe("see you");
});

it("a phone that learns from its refresh that the account is deleted wipes it", async () => {
  const phone = await startSignedUp("orphaned");
  const deviceId = await phone.getOrCreateDeviceId();
  await backend.control("session", { userId: phone.userId, deviceId, end: "account_deleted" });
  // The access token has to expire, so that the phone asks for a refresh and learns of the
  // deletion from its answer.
  await backend.shiftClock(HOUR_MS);

  await expect(phone.devicesApi.list()).rejects.toThrow("401");
  await phone.whenSignedOut();
  expect(phone.auth().sessionEndReason).toBe("account_deleted");
  // Unlike a replaced phone, this one must not keep the history either.
  expect(accountData(phone)).toEqual([]);
});

it("a sign-out that the server has not heard is told though somebody else uses the phone by then", async () => {
  const phone = await startSignedUp("shared");
  // The token is read before the sign-out, while the phone still has it.
  const refreshToken = await phone.readRefreshToken();
  const setNetwork = (origin: string | null) => {
    for (const name of [PRIMARY, FALLBACK]) phone.testPlatform.network.route(name, origin);
  };
  setNetwork(null);
  // The network is down here, so the server cannot hear of this sign-out until after Boris has
  // signed up.
  await phone.auth().clearAuth();
  await backend.shiftClock(HOUR_MS);
  setNetwork(backend.origin);
  await signUp(phone, backend, "boris");

  await eventually(async () => {
    // As the proof is missing, a living session would answer `SESSION_PROOF_REQUIRED`, as in the
    // test of the robbed phone. `UNAUTHORIZED` therefore shows that the session has ended.
    const body = JSON.stringify({ refreshToken, proof: null });
    const answer = await fetch(`${backend.origin}/api/auth.refreshAuthorization`, { method: "POST", body });
    expect(await answer.json()).toEqual({ error: "UNAUTHORIZED" });
  });
  await backend.shiftClock(2 * HOUR_MS);
  // Boris's token has expired by now, so this also shows that the late sign-out did not end his
  // session.
  expect((await phone.devicesApi.list()).data).toMatchObject([{ isCurrent: true }]);
});

it("a sign-out ends the session on the server and leaves only the history; a wiping one, nothing", async () => {
  const first = await startSignedUp("leaving");
  // The header is built before the sign-out clears the token. The clock is not shifted, so the
  // refusal below comes from the ended session and not from the token's age.
  const headers = { authorization: `Bearer ${first.auth().accessToken}` };
  await first.auth().clearAuth();
  expect((await fetch(`${backend.origin}/api/account.getPin`, { headers })).ok).toBe(false);
  expect(accountData(first)).toEqual([
    `account.limits.${first.userId}`,
    `com.dozezer.chatdb.${first.userId}`,
    expect.stringContaining("photo.jpg"),
  ]);

  const phone = await start("leaving");
  expect(phone.auth().user).toBeNull();
  await signIn(phone, "annushka");
  expect(await phone.chatDb.getKv("draft")).toBe("see you");
  // The wipe should meet a finished sign-in, with the mark of the bound key there to be removed as
  // well.
  await eventually(() => expect(phone.testPlatform.kv.dump()).toHaveProperty(["sessionKey.bound"]));
  await phone.auth().clearAuth({ wipeData: true });
  expect(accountData(phone)).toEqual([]);

  await signIn(phone, "annushka");
  expect(await phone.chatDb.getKv("draft")).toBeFalsy();
});
