/*
 * Drives sign-in, sign-out and the account wipe through the auth store, on a test platform and
 * with a scripted server. A phone comes from `watchedPhone` or, with anna signed in, from
 * `signedIn`. Its ports write into one shared `steps` list, which shows both the order and the
 * account that was active. `signOutUntil` holds a sign-out halfway, so that something else can
 * happen in between. A restart is a new phone under the same name, which finds what the one before
 * has stored.
 */
import { describe, expect, it, vi } from "vitest";
import { startPhone } from "../../../tests/support/phone";
import { fullUser, later, ok, refusal, scriptedPhone } from "../../../tests/support/scriptedPhone";
import type { ScriptedAnswer, ScriptedRequest } from "../../platform/testing";
import type { SignOutOptions } from "./signOut";

const NOT_FOUND = refusal(404, "DEVICE_NOT_FOUND");

/** Every port writes its name into `steps`, with the account that was active when it ran. */
async function watchedPhone() {
  const phone = await scriptedPhone({
    load: async () => ({
      ...(await import("../../foundation/onReturn")),
      ...(await import("../transport/hooks")),
      ...(await import("../push/pushRegistration")),
      ...(await import("../pin/accountPinStore")),
      ...(await import("../transport/tokenStorage")),
      ...(await import("./signOut")),
    }),
  });
  const steps: string[] = [];
  // This goes over whatever ports there are, so a new port that runs at sign-in or sign-out shows
  // up in the exact lists below.
  for (const name of Object.keys(phone.sessionPorts)) {
    // The account is looked up when the port runs, not when it is bound. "closeDb null" thus means
    // that no account was active at that moment.
    phone.bindSessionPorts({ [name]: async () => void steps.push(`${name} ${phone.getActiveAccount()}`) });
  }
  /** Holds the next sign-out at a step, until the returned function is called. */
  const signOutUntil = async (
    step: "resetLiveLocation" | "clearChats" | "closeDb",
    options?: SignOutOptions,
  ) => {
    // `reached` tells the test that the sign-out has come to the step. `gate` is what the step
    // itself waits for.
    const [reached, gate] = [later(), later()];
    // This replaces the recording port, so the held step does not appear in `steps`.
    phone.bindSessionPorts({
      [step]() {
        reached.resolve();
        return gate.promise;
      },
    });
    // Not awaited: it cannot end before the gate opens, and the caller gets the means to open it
    // only from the return below.
    void phone.auth().clearAuth(options);
    await reached.promise;
    return gate.resolve;
  };
  return { ...phone, steps, signOutUntil };
}

async function signedIn() {
  const phone = await watchedPhone();
  await phone.signIn();
  // The ports hold this very array, so it is emptied in place. What the sign-in itself has written
  // would otherwise count in the checks that follow.
  phone.steps.length = 0;
  return phone;
}

describe("signing in", () => {
  it("closes the old database first, and shows the bootstrap before the user", async () => {
    const phone = await watchedPhone();
    // This writes at every change of the store while there is a user. A single entry in the list
    // also means that the store did not change again before the check.
    phone.useAuthStore.subscribe(({ user }) => user && phone.steps.push("user is set"));
    await phone.signIn();
    // The first two steps run before the new account is active, the others under it. As the mark
    // comes before the user, whatever reacts to the user already finds the bootstrap starting.
    expect(phone.steps).toEqual([
      "closeDb null",
      "retireEncryptionSessions null",
      "markBootstrapStarting anna",
      "user is set",
      "rememberAvatar anna",
      "startBootstrap anna",
    ]);
    // The refresh token belongs in the credential store. The whole key-value storage is searched,
    // so it may not turn up there under any key.
    expect(JSON.stringify(phone.testPlatform.kv.dump())).not.toContain("refresh-anna");
  });

  it("keeps a session that the server will not give again, although the storage fails at first", async () => {
    const phone = await watchedPhone();
    const failing = ["sealedItems write", "credentials write com.dozezer.refresh"];
    phone.testPlatform.failCalls((call) => {
      const index = failing.findIndex((start) => call.startsWith(start));
      // Each entry is refused once, since `splice` takes it off the list. The check of the index
      // matters: `splice(-1, 1)` would remove the last entry for a call that does not match.
      return index >= 0 && failing.splice(index, 1) ? "refused" : undefined;
    });
    await phone.signIn();
    // The empty list proves that both writes were refused once, so the token was stored by a later
    // attempt.
    expect([failing, await phone.readRefreshToken()]).toEqual([[], "refresh-anna"]);
  });

  it("changes nothing without a refresh token", async () => {
    const phone = await watchedPhone();
    await expect(phone.auth().setAuth(fullUser("anna"), "access", "")).rejects.toThrow("без refreshToken");
    // The refusal has to come before the first write: not even the active account is noted.
    expect(phone.testPlatform.kv.dump()).toEqual({});
  });

  it("over a held session keeps role and restrictions, and runs no bootstrap", async () => {
    const phone = await signedIn();
    const calmDowns = [{ kind: "messageSend" as const, until: "2030-01-01T00:00:00.000Z" }];
    phone.auth().updateUser(fullUser("anna", { calmDowns }));
    // No role is passed, and `calmDowns` is undefined. Neither may overwrite what the store
    // already holds.
    await phone.auth().setAuth(fullUser("anna", { calmDowns: undefined }), "access-2", "refresh-2");
    expect(phone.auth()).toMatchObject({ deviceRole: "primary", user: { calmDowns } });
    expect(phone.steps).not.toContain("startBootstrap anna");
  });

  it("on a pending device runs the bootstrap only once the device is approved", async () => {
    const phone = await watchedPhone();
    await phone.auth().setAuth(fullUser("anna"), "access", "refresh", { deviceRole: "pending" });
    expect(phone.steps).not.toContain("startBootstrap anna");
    phone.auth().applyDeviceRole("primary");
    // The approval runs the same two steps, in the same order, as a sign-in on a device that is
    // not pending.
    expect(phone.steps.slice(-2)).toEqual(["markBootstrapStarting anna", "startBootstrap anna"]);
  });

  it("waits for a sign-out that is still clearing up", async () => {
    const phone = await signedIn();
    const goOn = await phone.signOutUntil("clearChats");
    const signIn = phone.signIn("boris");
    // The delay gives a sign-in that does not wait the time to run ahead of the held sign-out.
    setTimeout(goOn, 20);
    await Promise.all([signIn, phone.whenSignedOut()]);
    // Had the sign-in not waited, the rest of the sign-out would have cleared the active account
    // after it.
    expect(phone.getActiveAccount()).toBe("boris");
  });

  it.each([
    [409, 1],
    [500, 2],
  ])("whose key the server answers with %i offers it %i time(s) in all", async (status, offers) => {
    const phone = await watchedPhone();
    phone.server.on("account.bindSessionKey", refusal(status, "ANY"));
    await phone.signIn();
    await vi.waitUntil(() => phone.server.calls("account.bindSessionKey").length);
    // This is the second occasion. After a 409 it offers nothing more, so the count stays at 1;
    // after a 500 it offers the key again, which makes 2.
    await phone.bindSessionKeyIfNeeded();
    expect(phone.server.calls("account.bindSessionKey")).toHaveLength(offers);
  });
});

describe("a 404 to the device's registration", () => {
  it("signs out without telling the server", async () => {
    const phone = await watchedPhone();
    phone.server.on("account.registerDevice", NOT_FOUND);
    await phone.signIn();
    expect(phone.auth().user).toBeNull();
    expect(phone.server.calls("auth.logOut")).toEqual([]);
  });

  // With anna signing in twice, the user's id is the same in both sessions, so comparing ids would
  // not tell the late answer from a current one.
  it.each(["boris", "anna"])("of the session before leaves the new one of %s signed in", async (nextUser) => {
    const phone = await watchedPhone();
    const oldAnswer = later<ScriptedAnswer>();
    // The answers are used in turn: the first registration waits for the late 404, the second
    // succeeds.
    phone.server.on("account.registerDevice", oldAnswer.promise, ok());
    const first = phone.signIn("anna");
    await vi.waitUntil(() => phone.server.calls("account.registerDevice").length);
    await phone.auth().clearAuth();

    const second = phone.signIn(nextUser);
    // The old answer may arrive only when the new user is in the store, or there would be nothing
    // it could wrongly sign out.
    await vi.waitUntil(() => phone.auth().user);
    oldAnswer.resolve(NOT_FOUND);
    await Promise.all([first, second]);

    expect(phone.auth().user?.id).toBe(nextUser);
    expect(phone.server.calls("account.registerDevice")).toHaveLength(2);
  });
});

describe("signing out", () => {
  it("clears the stores while the account is active, and wipes when it is not", async () => {
    const phone = await signedIn();
    await phone.auth().clearAuth({ wipeData: true });
    // The account stops being active between `clearChats` and `closeDb`. The wipe's steps
    // therefore get its id as an argument and cannot ask for the active one.
    expect(phone.steps.join(", ")).toBe(
      "clearGroupCalls anna, resetLiveLocation anna, leaveAccountCalls anna, " +
        "withdrawNotifications anna, resetDeviceLock anna, clearChats anna, closeDb null, deleteDbFor null, " +
        "removeAccountMedia null, clearUnsentFiles null, wipeEncryptionKeys null, clearAvatarDiskCache null, " +
        "clearMoodVideoCache null, clearLocationSnapshots null",
    );
  });

  it("lets the live shares end while the account is active, when the server has ended the session", async () => {
    const phone = await signedIn();
    const goOn = await phone.signOutUntil("resetLiveLocation", { notifyServer: false });
    const signedOut = phone.auth().clearAuth();
    // This is time enough for the second call to run past the held step, if it did not join the
    // sign-out under way.
    await new Promise((resolve) => setTimeout(resolve, 50));
    expect(phone.getActiveAccount()).toBe("anna");
    goOn();
    await signedOut;
  });

  it("goes on past the steps that may fail", async () => {
    const phone = await signedIn();
    const fail = () => Promise.reject(new Error("broken"));
    phone.bindSessionPorts({
      resetLiveLocation: fail,
      leaveAccountCalls: fail,
      withdrawNotifications: fail,
      clearChats: fail,
      deleteDbFor: fail,
    });
    phone.server.on("auth.logOut", "network");
    await phone.setAccountItem("callHistory", "[]");
    await phone.auth().clearAuth({ wipeData: true });
    // These items are removed after the database, whose step fails here, so the wipe has gone on.
    // The key is in an array because its dot is no path.
    expect(phone.testPlatform.kv.dump()).not.toHaveProperty(["callHistory.anna"]);
    expect(phone.steps).toContain("resetDeviceLock anna");
  });

  it("is shared by callers, fails when storage does, and can be tried again", async () => {
    const phone = await signedIn();
    phone.testPlatform.kv.fail(new Error("disk"));
    const signOut = phone.auth().clearAuth();
    // The very same promise is expected, so a second caller cannot start a second run beside the
    // first.
    expect(phone.auth().clearAuth()).toBe(signOut);
    await expect(signOut).rejects.toThrow("disk");

    phone.testPlatform.kv.fail(null);
    // The failed run must not stay the shared one, or this call would get the old rejection again.
    await phone.auth().clearAuth();
    expect(phone.auth().user).toBeNull();
  });

  it.each(["clearChats", "closeDb"] as const)("wipes when asked to as late as at %s", async (step) => {
    const phone = await signedIn();
    const deleteDbFor = vi.fn(async () => undefined);
    phone.bindSessionPorts({ deleteDbFor });
    const goOn = await phone.signOutUntil(step);
    const wiping = phone.auth().clearAuth({ wipeData: true });
    goOn();
    await wiping;
    // The account's id has to be kept from the start of the sign-out: at `closeDb` none is active
    // any more, and the wipe is still for anna.
    expect(deleteDbFor.mock.calls).toEqual([["anna"]]);
  });

  const wiping = { wipeData: true };
  it.each<[string, (phone: Awaited<ReturnType<typeof signedIn>>) => Promise<unknown>]>([
    ["that was cut off at resetLiveLocation", (phone) => phone.signOutUntil("resetLiveLocation", wiping)],
    ["that was cut off at clearChats", (phone) => phone.signOutUntil("clearChats", wiping)],
    [
      "that could not remove the database",
      (phone) => {
        phone.bindSessionPorts({ deleteDbFor: () => Promise.reject(new Error("the device is locked")) });
        return phone.auth().clearAuth(wiping);
      },
    ],
  ])("finishes at the next start a wipe %s", async (_, beginWipe) => {
    const phone = await signedIn();
    await phone.setAccountItem("serviceChat", "[]");
    await beginWipe(phone);
    const deleteDbFor = vi.fn(async () => undefined);
    async function load() {
      // The port is bound while the phone loads, because the owed wipe starts by itself and not
      // through a call of this test.
      (await import("../ports")).bindSessionPorts({ deleteDbFor });
      return {};
    }
    const restart = () => startPhone(phone.name, { load });

    expect((await restart()).testPlatform.kv.dump()).not.toHaveProperty(["serviceChat.anna"]);
    await restart();
    // One call after two restarts: the first finished the wipe and dropped the note about it, so
    // the second found nothing owed.
    expect(deleteDbFor.mock.calls).toEqual([["anna"]]);
  });

  it("does not wait long for the server, which hears after a restart of all who have left", async () => {
    const phone = await signedIn();
    // This promise stays pending for good, so `clearAuth` can end only by giving up the wait.
    phone.server.on("auth.logOut", new Promise(() => {}));
    await phone.auth().clearAuth();
    expect(phone.auth().user).toBeNull();
    await phone.signIn("boris");
    await phone.auth().clearAuth();

    const told: unknown[] = [];
    const answer = ({ path, headers }: ScriptedRequest) => {
      if (path === "/api/auth.logOut") told.push(headers.authorization);
      return ok();
    };
    const load = async () => {
      (await import("../../platform/testing")).testPlatform.http.answer(answer);
      return {};
    };
    const restart = () => startPhone(phone.name, { load });
    await restart();
    await vi.waitUntil(() => told.length === 2);
    await restart();
    // Both users are told of with their own tokens, in the order in which they left, and the
    // second restart adds nothing.
    expect(told).toEqual(["Bearer access-anna", "Bearer access-boris"]);
  });

  it("is kept for the server when its note cannot be read for a moment, unless the user is back since", async () => {
    const phone = await signedIn();
    phone.server.on("auth.logOut", "network");
    await phone.auth().clearAuth();
    await phone.signIn("boris");
    await phone.auth().clearAuth();

    const told: unknown[] = [];
    const note = "com.dozezer.owedSignOut";
    const failing = [`credentials read ${note}`, `credentials write ${note}`];
    const load = async () => {
      const { testPlatform } = await import("../../platform/testing");
      // The refusals come strictly in turn: the write is refused only after the read has been.
      // Each happens once, and later calls go through.
      testPlatform.failCalls((call) => (call === failing[0] && failing.shift() ? "refused" : undefined));
      testPlatform.http.answer(({ path, headers }) => {
        if (path === "/api/auth.logOut") told.push(headers.authorization);
        return ok();
      });
      return {
        ...(await import("../../foundation/onReturn")),
        ...(await import("../../platform/credentialStore")),
      };
    };
    const restart = () => startPhone(phone.name, { load });
    const second = await restart();
    // Anna returns while the note that still names her cannot be read. Her old sign-out must be
    // dropped all the same.
    await second.auth().setAuth(fullUser("anna"), "new", "new");
    expect([failing, told]).toEqual([[], []]);
    // The connection is the occasion to try the note again, and this time her entry can be taken
    // out of it.
    second.announceConnection();
    await vi.waitUntil(async () => !(await second.getCredential(note))?.password.includes("anna"));
    const { auth } = await restart();
    await vi.waitUntil(() => told.length);
    expect([told, auth().user?.id]).toEqual([["Bearer access-boris"], "anna"]);
  });

  it("reaches the server although an earlier version of the app has noted it", async () => {
    const noted = { accountId: "anna", accessToken: "old", refreshToken: "" };
    const load = async () => {
      const { setCredential } = await import("../../platform/credentialStore");
      await setCredential("com.dozezer.owedSignOut", "anna", JSON.stringify(noted));
      return {};
    };
    const { server } = await scriptedPhone({ load });
    // The limit is longer than the default of one second, as the server need not be told right at
    // the start.
    await vi.waitUntil(() => server.calls("auth.logOut").length, 5000);
    expect(server.calls("auth.logOut")[0]?.headers.authorization).toBe("Bearer old");
  });

  it("renews the tokens with which the server hears of it late, unless the user is back by then", async () => {
    const phone = await signedIn();
    const { announceConnection } = phone;
    // The three answers belong to the sign-out itself, the repeat once there is a connection, and
    // the one after the tokens were renewed.
    phone.server.on("auth.logOut", "network", refusal(401, "UNAUTHORIZED"), ok());
    phone.server.on("auth.refreshAuthorization", ok({ tokens: { accessToken: "a2", refreshToken: "r2" } }));
    await phone.auth().clearAuth();
    announceConnection();
    await vi.waitUntil(() => phone.server.calls("auth.logOut").length === 3);

    await phone.signIn();
    phone.server.on("auth.logOut", "network");
    await phone.auth().clearAuth();
    await phone.signIn();
    announceConnection();
    // Three calls from before and the failed one of the second sign-out make four. A fifth would
    // report a user who is signed in again.
    expect(phone.server.calls("auth.logOut")).toHaveLength(4);
  });

  it("is not undone by answers that arrive after it", async () => {
    const phone = await signedIn();
    const answer = later<ScriptedAnswer>();
    // Both requests wait for the same promise, so the one answer below has the fields of the
    // limits as well as of the PIN.
    phone.server.on("account.getLimits", answer.promise);
    phone.server.on("account.getPin", answer.promise);
    const loads = [phone.useLimitsStore.getState().refresh(), phone.useAccountPinStore.getState().load()];
    await phone.auth().clearAuth();
    phone.auth().updateUser(fullUser("anna"));
    expect(phone.auth().user).toBeNull();

    await phone.signIn("boris");
    answer.resolve(ok({ type: "accountPinSet", forwardMaxChats: 99 }));
    await Promise.all(loads);
    phone.auth().updateUser(fullUser("anna"));
    expect(phone.auth().user?.id).toBe("boris");
    expect(phone.useLimitsStore.getState().limits).toBeNull();
    // This reads under boris, the active account, so anna's late limits must not have been saved
    // under his name.
    expect(await phone.getAccountItem("account.limits")).toBeNull();
    expect(phone.useAccountPinStore.getState().state).toBeNull();
  });
});

describe("when the server ends the session", () => {
  it("its reason survives the failures that follow without one", async () => {
    const phone = await signedIn();
    phone.apiHooks.authFailure?.("replaced");
    phone.apiHooks.authFailure?.();
    await phone.whenSignedOut();
    // By now the user is gone and no sign-out is running. A reason that is not known must not
    // replace the known one either.
    phone.apiHooks.authFailure?.("no such reason");
    await phone.whenSignedOut();

    expect(phone.auth()).toMatchObject({ user: null, sessionEndReason: "replaced" });
    expect(phone.steps).not.toContain("deleteDbFor null");
    await phone.signIn();
    expect(phone.auth().sessionEndReason).toBeNull();
  });

  it("a late word about the account before leaves the present one alone", async () => {
    const phone = await signedIn();
    // The account changes while the request is on its way, so the refusal about anna arrives when
    // boris is signed in.
    phone.server.on("account.getAuthorizations", async () => {
      await phone.auth().clearAuth();
      await phone.signIn("boris");
      return refusal(403, "SESSION_REVOKED", { reason: "account_deleted" });
    });
    await expect(phone.devicesApi.list()).rejects.toThrow("signed out");
    // If the refusal had wrongly begun a sign-out, this would wait for its end, and the next check
    // would find no user.
    await phone.whenSignedOut();
    expect(phone.auth().user?.id).toBe("boris");
  });

  it("a deleted account is wiped, also by a sign-out that was already running", async () => {
    const phone = await signedIn();
    const goOn = await phone.signOutUntil("clearChats");
    // The running sign-out was begun without a wipe. A given reason is stored even during a
    // sign-out, and this one also asks for the wipe.
    phone.apiHooks.authFailure?.("account_deleted");
    goOn();
    await phone.whenSignedOut();
    expect(phone.auth().sessionEndReason).toBe("account_deleted");
    expect(phone.steps).toContain("deleteDbFor null");
  });
});
