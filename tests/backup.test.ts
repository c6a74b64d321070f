/*
 * Runs the app's backup code on a simulated phone against a test backend, so that keys, archives
 * and PINs make real round trips. `annasPhone` signs a user up, fills the chat database and
 * returns helpers. A typical test makes versions with `backUp`, takes away keys, chats or an
 * answer of the server, and then checks with `restore` what can still be opened. Failures come
 * from spies on the API objects, from `transfers.answer` and from the backend's clock. The backend
 * is shared by the whole file, so a test that shifts the clock sets it back to zero.
 */
import { afterEach, describe, expect, it, vi } from "vitest";
import { uuid } from "../src/platform/random";
import { message } from "./support/chatDatabase";
import { backendForMessengers } from "./support/messengers";
import { startPhone, stopPhones } from "./support/phone";
import { later } from "./support/scriptedPhone";
import { PASSWORD, signIn, signUp } from "./support/signIn";

const backend = backendForMessengers();
afterEach(stopPhones);

/**
 * The imports run when a phone starts, not when this file is loaded. The wiring has to come before
 * the ports are bound: the new set is a copy of the current ports with two of them made empty, and
 * wiring afterwards could put the real ones back.
 */
async function load() {
  (await import("../src/shell/startup/wiring")).wireSubsystems();
  const { bindSessionPorts, sessionPorts } = await import("../src/session/ports");
  // The steps after a sign-in would only get in the way here.
  bindSessionPorts({ ...sessionPorts, markBootstrapStarting() {}, startBootstrap() {} });
  // The exports are spread into one flat object, so of two with the same name the later would win
  // without a word. The credential store is kept under a key of its own.
  return {
    ...(await import("../src/chatdata/chatData")),
    ...(await import("../src/chatdata/db/handle")),
    ...(await import("../src/security/account/pin/accountPin")),
    ...(await import("../src/security/account/pin/pinOffer")),
    ...(await import("../src/security/backup/archive/temporaryFiles")),
    ...(await import("../src/security/backup/backupApi")),
    ...(await import("../src/security/backup/backupService")),
    ...(await import("../src/security/backup/backupStore")),
    ...(await import("../src/security/backup/keys/keyStorage")),
    ...(await import("../src/security/backup/keys/recoveryKey")),
    ...(await import("../src/security/backup/keys/recoveryKeyStorage")),
    ...(await import("../src/security/backup/recoveryKeyToShow")),
    ...(await import("../src/security/backup/restoreBackup")),
    ...(await import("../src/security/backup/restoreAnswer")),
    ...(await import("../src/security/backup/restoreQuestion")),
    ...(await import("../src/session/pin/accountPinApi")),
    ...(await import("../src/session/pin/rememberedPin")),
    credentials: await import("../src/platform/credentialStore"),
    cacheDir: (await import("../src/platform/files")).cacheDir,
  };
}

/**
 * Each call makes a new mock, so a count of questions belongs to one object. The result can be
 * passed as the options of a backup, or its `askPin` taken alone.
 */
const typing = (pin: string) => ({ askPin: vi.fn(async () => pin) });

/** Anna's phone, with one message for each of the texts. */
async function annasPhone(texts = ["hello"]) {
  const app = await startPhone(uuid(), { build: { API_BASE_URL: backend.origin }, load });
  const userId = await signUp(app, backend, "annika");
  app.useChatStore.setState({ e2eeState: "this-device" });
  await app.chatDbLazy.insertMessagesWithIds(texts.map((text) => message(text)));

  // Asks the server at each call, so it shows what is stored there and not what the phone
  // believes. `expect.fail` does not return, which lets callers read `versions` without a check of
  // the type.
  async function saved() {
    const state = await app.fetchBackupState();
    return state.type === "backup.backup" ? state : expect.fail("there is no backup");
  }
  // The limit lies well above the 3000 messages of the largest test, so no count is cut short.
  const history = async () => (await app.chatDbLazy.getRecentMessages("chat", 9999)).map(({ body }) => body);

  /** The phone is left as a new one would be, with no keys but the cloud's. */
  async function forgetKeys() {
    // The cloud key is not touched, so a restore of the kind "cloud" can still work after this.
    // Tests that want it gone as well set the native "CloudKey" to null.
    for (const kind of ["recovery", "pin"])
      await app.credentials.removeCredential(`com.dozezer.backup.${kind}.${userId}`);
  }

  /** This is how the phone finds itself when the account returns to it. */
  const returnWithKey = (key: string) =>
    app.changeRecoveryKey(userId, () => ({ ...app.NO_RECOVERY_KEY, key }));

  // The stay is ended and begun again for the same user, without the sign-out that `clearAuth`
  // makes. Work that holds the former stay is then out of date.
  function signInAnew() {
    app.endStay();
    app.beginStay(userId);
  }

  // The wipe comes first, so that the new stay begins with an empty database, as it would on a
  // phone that has lost its chats.
  async function loseHistory() {
    await app.chatDbLazy.wipeChatDb();
    signInAnew();
  }

  return {
    ...{ app, userId, saved, history, forgetKeys, returnWithKey, signInAnew, loseHistory },
    store: app.useBackupStore.getState,
    backUp: (options?: Parameters<typeof app.runBackupNow>[0]) => app.runBackupNow(options),
    cachedFiles: () => app.testPlatform.files.tree().filter((path) => path.startsWith(app.cacheDir)),
    /** Gives the history that the version brings to an empty database. */
    async restore(unlock: Parameters<typeof app.restoreBackup>[2], version = 0) {
      // Without this wipe the messages already on the phone would pass for restored ones. It also
      // means that a failed restore leaves the database empty, and a test that goes on to make a
      // backup has to fill it again.
      await app.chatDbLazy.wipeChatDb();
      const backup = await saved();
      // The versions are listed from the newest to the oldest, so 0 is the last one made and 1 the
      // one before it.
      await app.restoreBackup(app.currentStay(), backup, unlock, backup.versions[version]);
      return history();
    },
  };
}

/**
 * The shape in which a refusal by the server reaches the caller. It is used with `toMatchObject`,
 * so the other fields of the error do not matter.
 */
const refusedWith = (error: string) => ({ response: { data: { error } } });

describe("the PIN", () => {
  it("guards every version through being set, changed and removed", async () => {
    const { app, backUp, restore, forgetKeys } = await annasPhone();
    await backUp();
    await app.applyAccountPin("1111");
    // Now there are two versions, one made before there was a PIN and one made under it. The loops
    // below check that the older one follows each change as well.
    await backUp();
    // A phone that got its chats from the old one has neither the secret nor the recovery key.
    await forgetKeys();
    await app.applyAccountPin("2222", "1111");

    await forgetKeys();
    // Without a PIN the restore stops with an error of its own, while an outdated PIN is turned
    // down by the server. The two have to stay distinct, since the first calls for a question and
    // the second for a correction.
    await expect(restore({ kind: "cloud" })).rejects.toThrow("PIN_REQUIRED");
    await expect(restore({ kind: "cloud", pin: "1111" })).rejects.toMatchObject(
      refusedWith("ACCOUNT_PIN_INVALID"),
    );
    for (const version of [0, 1])
      expect(await restore({ kind: "cloud", pin: "2222" }, version)).toEqual(["hello"]);

    await app.removeAccountPin({ currentPin: "2222" });
    for (const version of [0, 1]) expect(await restore({ kind: "cloud" }, version)).toEqual(["hello"]);
    expect(await app.pinOfferPostponed(Number.MAX_SAFE_INTEGER)).toBe(true);
  });

  it("opens the backup although the answers to its setting and its change were lost", async () => {
    const { app, backUp, restore } = await annasPhone();
    await backUp();
    const { set } = app.accountPinApi;
    // The request reaches the server and takes effect, and only then does the caller see an error.
    // The phone therefore cannot tell whether the PIN was changed. The mock works for one call, so
    // a repeat gets the true answer.
    const loseAnswer = () =>
      vi
        .spyOn(app.accountPinApi, "set")
        .mockImplementationOnce((body) =>
          set(body).then(() => Promise.reject(new Error("the answer was lost"))),
        );

    loseAnswer();
    await app.applyAccountPin("1111");
    loseAnswer();
    await app.applyAccountPin("2222", "1111");
    await backUp();
    for (const version of [0, 1])
      expect(await restore({ kind: "cloud", pin: "2222" }, version)).toEqual(["hello"]);
  });

  it("is asked for again only when it was a remembered one that the server refused", async () => {
    const { app, userId, backUp, saved, store } = await annasPhone();
    // The PIN is set past the app's own code, so the phone has no secret for it and does not
    // remember it. It is as if another phone had set it.
    await app.accountPinApi.set({ pin: "1111" });
    // An automatic run has nobody to ask. It ends idle without a success and leaves "protect" in
    // `pinNeeded`, which tells that a PIN is wanted.
    await app.maybeAutoBackup();
    expect(store()).toMatchObject({ pinNeeded: "protect", activity: "idle", lastSuccessAt: null });

    const wrong = typing("0000");
    await expect(backUp(wrong)).rejects.toMatchObject(refusedWith("ACCOUNT_PIN_INVALID"));
    // A PIN that was just typed and refused ends the run with the error. Asking again within the
    // run would use up the user's tries.
    expect(wrong.askPin).toHaveBeenCalledOnce();

    // The same wrong PIN now comes from memory, so its refusal leads to a question instead of an
    // error. Afterwards the phone remembers no PIN, neither the wrong one nor the one typed.
    app.rememberPin(userId, "0000");
    await backUp(typing("1111"));
    expect([(await saved()).pin.type, store().pinNeeded, app.rememberedPin(userId)]).toEqual([
      "backupPinSet",
      null,
      null,
    ]);
  });

  it("is asked for when the phone's secret is that of an earlier PIN", async () => {
    const { app, userId, backUp, restore } = await annasPhone();
    await backUp();
    await app.applyAccountPin("1111");
    // The secret of the first PIN is kept and put back after the change to the second. The phone
    // then has a secret, but one that no longer fits the server's, which is a different case from
    // having none.
    const stale = await app.readPinSecret(userId);
    await app.applyAccountPin("2222", "1111");
    await app.savePinSecret(userId, stale!);

    const user = typing("2222");
    await backUp(user);
    // The reason is "continue" and not "protect", because the backup already has a PIN and the run
    // only has to get hold of it again.
    expect(user.askPin).toHaveBeenCalledWith("continue");
    expect(await restore({ kind: "cloud", pin: "2222" })).toEqual(["hello"]);
  });

  it("changes while a version is being made, which it opens", async () => {
    const { app, backUp, restore, store } = await annasPhone();
    await backUp();
    // A gate that holds the export: each page waits for it, and once it is resolved they all pass
    // through to the real method.
    const page = later();
    const { exportPage } = app.chatDbLazy;
    vi.spyOn(app.chatDbLazy, "exportPage").mockImplementation((...args) =>
      page.promise.then(() => exportPage(...args)),
    );
    const running = backUp();
    // Progress shows that the run has begun before the PIN is set. Without this wait the PIN could
    // come first, and the run would simply start under it.
    await vi.waitFor(() => expect(store().progress).not.toBeNull());

    await app.applyAccountPin("1111");
    page.resolve();
    await running;
    // Version 0 is the one that was under construction. It was begun without a PIN and yet has to
    // open with the one set in the meantime.
    expect(await restore({ kind: "cloud", pin: "1111" })).toEqual(["hello"]);
  });

  it("lets backups run by themselves once it is set, also the first one", async () => {
    const { app, userId, saved, store } = await annasPhone();
    await app.applyAccountPin("1111");
    // Setting the PIN starts the first backup without waiting for it, so its end has to be polled
    // for.
    await vi.waitFor(() =>
      expect(store()).toMatchObject({ activity: "idle", lastSuccessAt: expect.any(Number) }),
    );
    expect(app.rememberedPin(userId)).toBeNull();
    // With the last success erased, the next automatic run is due again. It must get by without a
    // question, although the PIN is not remembered.
    await store().update({ lastSuccessAt: null });
    await app.maybeAutoBackup();
    // `toMatchObject` compares the length of arrays, so two empty objects stand for exactly two
    // versions whose content does not matter.
    expect(await saved()).toMatchObject({ versions: [{}, {}], pin: { type: "backupPinSet" } });
  });

  it("that was reset by mail leaves the versions open to the phone that made them", async () => {
    const { app, userId, backUp, restore, saved } = await annasPhone();
    await backUp();
    await app.applyAccountPin("1111");
    const { authHash } = (await app.accountPinApi.requestReset()).data;
    await app.accountPinApi.confirmReset(authHash, await backend.latestCode("annika@zuna.test"));
    // Eight days are 691,200,000 ms. That is past the waiting time of a reset: in the table of the
    // next test it is still pending at 0 days and has come due at 8.
    await backend.shiftClock(8 * 24 * 3_600_000);
    expect(await app.restorePathOf(userId, await saved())).toBe("cloud");
    expect(await restore({ kind: "cloud" })).toEqual(["hello"]);
    await backUp();
    // After the new backup the version from before the reset has moved to index 1. It still opens
    // without a PIN, because this phone has kept its keys.
    expect(await restore({ kind: "cloud" }, 1)).toEqual(["hello"]);
    await backend.shiftClock(0);
  });

  it.each([
    ["has been asked for", 0, "accountPinResetPending"],
    ["has come due", 8, "accountPinNone"],
  ])("is not kept alive by a backup during which its reset %s", async (_, days, state) => {
    const { app, backUp } = await annasPhone();
    await app.accountPinApi.set({ pin: "1111" });
    const { saveBackup } = app.backupApi;
    // The version is saved first, and the reset happens before the phone hears of it. Whatever the
    // run still does about the PIN therefore meets a server on which a reset is pending or already
    // due.
    vi.spyOn(app.backupApi, "saveBackup").mockImplementationOnce(async (version) => {
      const answer = await saveBackup(version);
      const { authHash } = (await app.accountPinApi.requestReset()).data;
      await app.accountPinApi.confirmReset(authHash, await backend.latestCode("annika@zuna.test"));
      await backend.shiftClock(days * 24 * 3_600_000);
      return answer;
    });
    // Whether the run succeeds is left open. What counts is the state of the PIN on the server
    // afterwards: a run that set it again would undo the reset the user had asked for.
    await backUp(typing("1111")).catch(() => undefined);
    expect((await app.accountPinApi.get()).data.type).toBe(state);
    await backend.shiftClock(0);
  });

  it("that another phone has removed has no part in the next one", async () => {
    const { app, userId, backUp, restore, returnWithKey } = await annasPhone();
    await backUp();
    await app.applyAccountPin("1111");
    // Both are kept from the time of the first PIN. The removal and the new recovery key then play
    // the part of another phone, and putting the old pair back gives this phone outdated keys that
    // it takes for current.
    const [secret, recoveryKey] = [await app.readPinSecret(userId), await app.readRecoveryKey(userId)];
    await app.removeAccountPin({ currentPin: "1111" });
    await backUp({ rotateRecoveryKey: true });
    await app.savePinSecret(userId, secret!);
    await returnWithKey(recoveryKey!);

    await app.applyAccountPin("2222");
    // Had the old secret or key gone into the new protection, the stored version would not open
    // with the new PIN.
    expect(await restore({ kind: "cloud", pin: "2222" })).toEqual(["hello"]);
  });

  it.each(["move", "start from nothing"])(
    "that was forgotten takes no history with it unasked after a %s",
    async (beginning) => {
      const { app, backUp, restore, saved, forgetKeys, loseHistory } = await annasPhone();
      await backUp();
      await app.applyAccountPin("1111");
      await forgetKeys();
      // In this case the chats are gone too, and the user has chosen a fresh start. Removing the
      // PIN without knowing it would then close the old backup for good, while with the PIN it
      // would stay open.
      if (beginning === "start from nothing") {
        await loseHistory();
        await app.checkRestoreOffer();
        await app.resolveRestore("freshStart");
        expect(await app.wouldCloseBackup()).toBe(true);
        return expect(await app.wouldCloseBackup("1111")).toBe(false);
      }
      // After a move the chats are on the phone, so nothing is lost when the old versions close: a
      // new one can be made from them.
      expect(await app.wouldCloseBackup()).toBe(false);
      await app.removeAccountPin({ password: PASSWORD });
      // The removal sets off a backup by itself and does not wait for it. The second version is
      // that backup, and it is the one restored without a PIN below.
      await vi.waitFor(async () => expect((await saved()).versions).toHaveLength(2));
      expect(await restore({ kind: "cloud" })).toEqual(["hello"]);
    },
  );

  it("changes over versions that the phone cannot open only after a fresh start, also at a second try", async () => {
    const { app, userId, backUp, forgetKeys, loseHistory, saved } = await annasPhone();
    await backUp();
    await app.applyAccountPin("1111");
    const { versions } = await saved();
    await forgetKeys();
    await loseHistory();
    app.testPlatform.native.set("CloudKey", null);
    // Another cloud key takes the place of the lost one. What was sealed with the first then fails
    // its GCM tag check, instead of the key being reported as missing.
    await app.ensureCloudKey(userId);
    await expect(app.applyAccountPin("2222", "1111")).rejects.toThrow("GCM_TAG_INVALID");

    // The first try stopped before the PIN was changed, since "1111" is still the current one
    // below. The fresh start gives up the old history, so the change no longer has to open it.
    await app.resolveRestore("freshStart");
    await expect(app.applyAccountPin("2222", "0000")).rejects.toMatchObject(
      refusedWith("ACCOUNT_PIN_INVALID"),
    );
    await app.applyAccountPin("2222", "1111");
    // The change gives up access to the versions but deletes none of them.
    expect((await saved()).versions).toEqual(versions);
  });
});

describe("a phone of another platform, which has none of the old keys,", () => {
  async function movedPhone() {
    const phone = await annasPhone();
    await phone.backUp();
    // Read before the keys are lost, since afterwards the phone could not produce it. It stands
    // for the key that the user has written down.
    const recoveryKey = (await phone.app.readRecoveryKey(phone.userId))!;
    return {
      ...phone,
      recoveryKey,
      // Goes further than `forgetKeys`: with the native cloud key gone too, the phone can open the
      // old version only by the recovery key.
      async loseKeys() {
        await phone.forgetKeys();
        phone.app.testPlatform.native.set("CloudKey", null);
      },
    };
  }

  it("goes on under the same PIN once it has the chats from the old phone", async () => {
    const { app, userId, backUp, restore, store, loseKeys, signInAnew, recoveryKey } = await movedPhone();
    await app.applyAccountPin("1111");
    await loseKeys();
    // The chats are still in the database, and this marks them as brought over from the old phone.
    // The phone may then go on with backups without restoring one first.
    await app.markRestoredByTransfer(app.currentStay());
    await backUp(typing("1111"));
    await app.applyAccountPin("2222", "1111");
    expect(await restore({ kind: "cloud", pin: "2222" })).toEqual(["hello"]);
    // Version 1 was made by the first phone, and the new phone never had its key. It still opens
    // with its own recovery key, so going on under the same PIN has not spoiled it.
    expect(await restore({ kind: "recovery", recoveryKey }, 1)).toEqual(["hello"]);

    // The user is told of the new recovery key until they have seen it.
    signInAnew();
    await app.refreshBackupState();
    expect(store().hasNewRecoveryKey).toBe(true);
    await app.noteRecoveryKeySeen(userId);
    await backUp();
    expect(store().hasNewRecoveryKey).toBe(false);
  });

  it("leaves the first one with a PIN that is right, and whose tries are not wasted there", async () => {
    const { app, userId, backUp, restore, saved, forgetKeys, loseKeys } = await movedPhone();
    await app.applyAccountPin("1111");
    await loseKeys();
    await app.markRestoredByTransfer(app.currentStay());
    await backUp(typing("1111"));
    // This is how the first phone finds itself when the account returns to it.
    app.testPlatform.native.restore("CloudKey");
    await forgetKeys();

    const show = typing("1111");
    // At first the phone has a cloud key and takes the PIN to be enough. Only a failed attempt
    // shows that the newest version was made under another cloud key, after which the path becomes
    // "recovery".
    expect(await app.restorePathOf(userId, await saved())).toBe("cloudWithPin");
    for (let tries = 0; tries < 7; tries++) {
      await expect(restore({ kind: "cloud", pin: "1111" })).rejects.toThrow("CLOUD_KEY_MISSING");
      expect(await app.recoveryKeyToShow(app.fetchBackupState, true, show.askPin)).toBeUndefined();
    }
    expect(show.askPin).not.toHaveBeenCalled();
    expect(await app.restorePathOf(userId, await saved())).toBe("recovery");
    // The guess is made to read the counter. In the test of a phone without the old cloud key, two
    // wrong PINs leave 4 tries; here seven rounds and one guess leave 3. So the rounds used up two
    // tries together, not seven.
    await expect(app.backupApi.unlock("a guess")).rejects.toMatchObject({
      response: { data: { attemptsLeft: 3 } },
    });

    // The failed restores have wiped the database, so there must be a message again before this
    // phone can make a version worth restoring.
    await app.chatDbLazy.insertMessagesWithIds([message("hello")]);
    await backUp(typing("1111"));
    expect(await restore({ kind: "cloud", pin: "1111" })).toEqual(["hello"]);
  });

  it("can set the PIN that the app demands, and restore afterwards", async () => {
    const { app, backUp, restore, loseKeys, loseHistory, recoveryKey } = await movedPhone();
    await loseKeys();
    await loseHistory();
    // Normally a PIN is not set over a backup that the phone cannot open. When the app demands
    // one, as `pinRequired` says below, the same call has to succeed, or the user would be stuck.
    await expect(app.applyAccountPin("1111")).rejects.toThrow("CLOUD_KEY_MISSING");
    const user = app.auth().user!;
    app.useAuthStore.setState({ user: { ...user, pinRequired: true } });
    await app.applyAccountPin("1111");
    expect(app.auth().user?.pinRequired).toBe(false);
    // This restore does two things: it shows that the version has survived the new PIN, and it
    // gives the phone the chats and access for the next backup. After that run even the older
    // version opens with the PIN.
    expect(await restore({ kind: "recovery", recoveryKey })).toEqual(["hello"]);
    await backUp(typing("1111"));
    for (const version of [0, 1])
      expect(await restore({ kind: "cloud", pin: "1111" }, version)).toEqual(["hello"]);
  });
});

it("deletes one version when the user presses again, be it after a lost answer or too soon", async () => {
  const { app, backUp, saved } = await annasPhone();
  for (let day = 0; day < 3; day++) await backUp();
  const [newest, middle, oldest] = (await saved()).versions.map(({ backupId }) => backupId);
  const { deleteBackup } = app.backupApi;
  // The request to the server names no version. Repeating it blindly after a lost answer would
  // therefore delete the next one, so the app has to compare the id it was given with what is
  // stored.
  vi.spyOn(app.backupApi, "deleteBackup").mockImplementationOnce(() =>
    deleteBackup().then(() => Promise.reject(new Error("the answer was lost"))),
  );
  await expect(app.deleteBackup(newest!)).rejects.toThrow("lost");
  await app.deleteBackup(newest!);
  expect((await saved()).versions).toMatchObject([{ backupId: middle }, { backupId: oldest }]);
  // Two presses at the same moment name the same version. One of them has to find it gone already,
  // or the oldest would go with it.
  await Promise.all([middle!, middle!].map(app.deleteBackup));
  expect((await saved()).versions).toMatchObject([{ backupId: oldest }]);
});

describe("the recovery key", () => {
  it("is no news to a user who has merely signed out and in again, though there is no backup", async () => {
    const { app, userId, backUp, saved, store } = await annasPhone();
    await backUp();
    await app.noteRecoveryKeySeen(userId);
    await app.deleteBackup((await saved()).versions[0]!.backupId);
    // The mark that the key was seen has to outlive the sign-out. With the backup deleted, the
    // server has no copy from which the phone could tell that the key is an old one.
    await app.auth().clearAuth();
    await signIn(app, "annika");
    await backUp();
    expect(store().hasNewRecoveryKey).toBe(false);
  });

  it("lets a phone without the old cloud key go on making backups under the same PIN", async () => {
    const { app, userId, backUp, restore, forgetKeys } = await annasPhone();
    await backUp();
    await app.applyAccountPin("1111");
    const recoveryKey = (await app.readRecoveryKey(userId))!;
    await forgetKeys();
    app.testPlatform.native.set("CloudKey", null);
    // The recovery key gives back more than the chats: the phone can now open the old version, and
    // so the next backup can bring it under its own cloud key and the PIN.
    await restore({ kind: "recovery", recoveryKey });

    // Only a wrong PIN is called wrong, and it counts once.
    await expect(backUp(typing("0000"))).rejects.toMatchObject(refusedWith("ACCOUNT_PIN_INVALID"));
    await expect(app.backupApi.unlock("a guess")).rejects.toMatchObject({
      response: { data: { attemptsLeft: 4 } },
    });
    // The call is made twice before it is given up.
    const offline = new Error("no connection");
    vi.spyOn(app.accountPinApi, "set").mockRejectedValueOnce(offline).mockRejectedValueOnce(offline);
    await expect(backUp(typing("1111"))).rejects.toThrow("no connection");
    await backUp(typing("1111"));
    for (const version of [0, 1])
      expect(await restore({ kind: "cloud", pin: "1111" }, version)).toEqual(["hello"]);
  });

  it("is replaced only by a run that the server has accepted, which drops the older versions", async () => {
    const { app, userId, backUp, restore, saved, cachedFiles } = await annasPhone();
    await backUp();
    const old = (await app.readRecoveryKey(userId))!;
    app.testPlatform.transfers.answer(() => ({ status: 503 }));
    await expect(backUp({ rotateRecoveryKey: true })).rejects.toThrow("503");
    // The failed upload changes nothing on the phone: the old key stays in force, and the
    // temporary archive is gone.
    expect([await app.readRecoveryKey(userId), cachedFiles()]).toEqual([old, []]);

    app.testPlatform.transfers.answer(null);
    await backUp({ rotateRecoveryKey: true });
    expect((await saved()).versions).toHaveLength(1);
    // The old key fails on the one version that is left, which proves that the archive was really
    // sealed with a new key.
    await expect(restore({ kind: "recovery", recoveryKey: old })).rejects.toThrow("GCM_TAG_INVALID");
    const recoveryKey = (await app.readRecoveryKey(userId))!;
    expect(await restore({ kind: "recovery", recoveryKey })).toEqual(["hello"]);
  });

  it("is shown when it is new, although the PIN could not protect its backup at once", async () => {
    const { app, backUp, restore, saved } = await annasPhone();
    await app.accountPinApi.set({ pin: "1111" });
    const offline = new Error("no connection");
    vi.spyOn(app.accountPinApi, "set").mockRejectedValueOnce(offline).mockRejectedValueOnce(offline);
    // The version is saved, but both calls that should protect it with the PIN fail. The run still
    // returns the new recovery key, as it is the key the user needs to open this version
    // elsewhere.
    const made = await backUp({ rotateRecoveryKey: true, ...typing("1111") });
    expect(await saved()).toMatchObject({ pin: { type: "backupPinNone" } });
    expect(await restore({ kind: "recovery", recoveryKey: made?.recoveryKey ?? "" })).toEqual(["hello"]);
    await backUp(typing("1111"));
    expect(await saved()).toMatchObject({ pin: { type: "backupPinSet" } });
  });

  it.each(["backup", "PIN change", "reset of the PIN by mail"])(
    "that another phone has replaced does not come back with a %s",
    async (step) => {
      const { app, userId, backUp, restore, saved, returnWithKey } = await annasPhone();
      await backUp();
      await app.applyAccountPin("1111");
      const old = (await app.readRecoveryKey(userId))!;
      await backUp({ rotateRecoveryKey: true });
      const recoveryKey = (await app.readRecoveryKey(userId))!;
      // The phone now holds the key from before the replacement, while the server's version was
      // made with the later one.
      await returnWithKey(old);

      // For the case "backup" neither branch runs; the `backUp` below, which all three cases
      // share, is its step.
      if (step === "PIN change") await app.applyAccountPin("2222", "1111");
      if (step === "reset of the PIN by mail") {
        const { authHash } = (await app.accountPinApi.requestReset()).data;
        await app.accountPinApi.confirmReset(authHash, await backend.latestCode("annika@zuna.test"));
        await backend.shiftClock(8 * 24 * 3_600_000);
        expect(await saved()).toMatchObject({ pin: { type: "backupPinLocked" } });
        await backend.shiftClock(0);
      }
      // The stored key is not simply shown: it is outdated, and the user would write down one that
      // opens nothing.
      expect(await app.recoveryKeyToShow(app.fetchBackupState, true)).toBe(recoveryKey);
      await backUp();
      expect(await restore({ kind: "recovery", recoveryKey })).toEqual(["hello"]);
    },
  );

  it("is shown for the PIN on a phone that has just been filled, and no new one is made", async () => {
    const { app, userId, backUp, forgetKeys } = await annasPhone();
    await backUp();
    await app.applyAccountPin("1111");
    const recoveryKey = await app.readRecoveryKey(userId);
    await forgetKeys();
    const show = (pin: string) => app.recoveryKeyToShow(app.fetchBackupState, true, typing(pin).askPin);
    // An empty answer counts as no PIN. The call fails and stores no key, so a later call can
    // start afresh.
    await expect(show("")).rejects.toThrow("BACKUP_PIN_REQUIRED");
    expect(await app.readRecoveryKey(userId)).toBeUndefined();
    expect(await show("1111")).toBe(recoveryKey);
  });

  it("that the user was shown opens the next backup, which is due at once, whatever the server's copy is", async () => {
    const { app, backUp, restore } = await annasPhone();
    await backUp();
    const recoveryKey = (await app.recoveryKeyToShow(app.fetchBackupState, true))!;

    const { saveBackup } = app.backupApi;
    // The answer is lost at every call and not just once, so the repeat within the run fails as
    // well. The server then has a version under the new key, while the phone cannot know that it
    // was accepted.
    const save = vi
      .spyOn(app.backupApi, "saveBackup")
      .mockImplementation((version) =>
        saveBackup(version).then(() => Promise.reject(new Error("the answer was lost"))),
      );
    await expect(backUp({ rotateRecoveryKey: true })).rejects.toThrow("lost");
    save.mockRestore();
    // The next run cannot read its keys and fails too. The doubt about the last run must survive
    // this, so that the automatic backup is still due although a recent one succeeded.
    app.testPlatform.credentials.locked = true;
    await expect(backUp()).rejects.toThrow("locked");
    app.testPlatform.credentials.locked = false;
    await app.maybeAutoBackup();
    // The last version is sealed with the key the user has seen, not with the one from the run
    // whose answer was lost.
    expect(await restore({ kind: "recovery", recoveryKey })).toEqual(["hello"]);
  });

  it("that the user has replaced does not come back when the server offers it again", async () => {
    const { app, userId, backUp, restore } = await annasPhone();
    await backUp();
    const old = await app.backupApi.getBackup();
    await backUp({ rotateRecoveryKey: true });
    const recoveryKey = (await app.readRecoveryKey(userId))!;
    // The server now keeps giving its answer from before the replacement, which contains the old
    // key. The phone has to prefer its own newer one.
    const getBackup = vi.spyOn(app.backupApi, "getBackup").mockResolvedValue(old);
    expect(await app.recoveryKeyToShow(app.fetchBackupState, true)).toBe(recoveryKey);
    await backUp();
    // Lifted before the restore, which needs the present list of versions and not the old one.
    getBackup.mockRestore();
    expect(await restore({ kind: "recovery", recoveryKey })).toEqual(["hello"]);
  });

  it("is the new one although the server's first answer to it was lost", async () => {
    const { app, userId, backUp, restore } = await annasPhone();
    const { saveBackup } = app.backupApi;
    // Only the first answer is lost, so the repeat within the run gets through and the run ends
    // well. The new key then has to be the one that is stored.
    vi.spyOn(app.backupApi, "saveBackup").mockImplementationOnce((version) =>
      saveBackup(version).then(() => Promise.reject(new Error("the answer was lost"))),
    );
    await backUp({ rotateRecoveryKey: true });
    const recoveryKey = (await app.readRecoveryKey(userId))!;
    expect(await restore({ kind: "recovery", recoveryKey })).toEqual(["hello"]);
  });

  it("is shown from the server's copy, and never made up by a device that makes no backups", async () => {
    const { app, userId, backUp, forgetKeys } = await annasPhone();
    await backUp();
    const key = await app.readRecoveryKey(userId);
    await forgetKeys();
    expect(await app.recoveryKeyToShow(app.fetchBackupState, true)).toBe(key);

    await forgetKeys();
    app.testPlatform.native.set("CloudKey", null);
    // With `false` and no way to open the server's copy the result is undefined. A key made up
    // here would open no backup, so none is stored either.
    expect(await app.recoveryKeyToShow(app.fetchBackupState, false)).toBeUndefined();
    expect(await app.readRecoveryKey(userId)).toBeUndefined();
  });
});

it("saves a new user's first chats at the next occasion, though an empty history was saved before", async () => {
  const { app, restore } = await annasPhone([]);
  // Saves a version without messages. Its success must not put off the next run, or the first
  // chats would wait for the usual interval.
  await app.maybeAutoBackup();
  await app.chatDbLazy.insertMessagesWithIds([message("hello")]);
  await app.maybeAutoBackup();
  expect(await restore({ kind: "cloud" })).toEqual(["hello"]);
});

it("leaves a saved backup alone until the user has answered for it, and for two days after a fresh start", async () => {
  const { app, saved, store, signInAnew, loseHistory } = await annasPhone();
  await app.maybeAutoBackup();
  await loseHistory();
  expect(await app.checkRestoreOffer()).toBe(true);
  // Makes a backup due by time, so that the unanswered question is the one thing that holds it
  // back.
  await store().update({ lastSuccessAt: null });
  await app.maybeAutoBackup();
  await app.resolveRestore("freshStart");
  await app.maybeAutoBackup();
  expect((await saved()).versions).toHaveLength(1);

  // A phone without chats has nothing to put in its place.
  await store().update({ freshStartAt: 1 });
  // With `freshStartAt` at 1, just after the epoch, the two days are long over. The empty database
  // alone now has to prevent a version that would push aside the saved one.
  await app.maybeAutoBackup();
  await app.backUpUnasked();
  expect((await saved()).versions).toHaveLength(1);

  await app.chatDbLazy.insertMessagesWithIds([message("anew")]);
  // Two simultaneous calls have to share one run: the count goes from one to two, not three.
  await Promise.all([app.maybeAutoBackup(), app.maybeAutoBackup()]);
  expect((await saved()).versions).toHaveLength(2);
  signInAnew();
  expect(await app.checkRestoreOffer()).toBe(false);
});

it("does not build and send everything anew at the next return after a failed automatic run", async () => {
  const { app, store } = await annasPhone();
  const upload = vi.fn(() => ({ status: 503 }));
  app.testPlatform.transfers.answer(upload);
  // Three visits lead to a single upload, so the failure is remembered and the next attempt put
  // off. Below, a `lastFailureAt` of 0 moves it far enough into the past for a new run.
  for (let visit = 0; visit < 3; visit++) await app.maybeAutoBackup();
  expect(upload).toHaveBeenCalledOnce();

  app.testPlatform.transfers.answer(null);
  await store().update({ lastFailureAt: 0 });
  await app.maybeAutoBackup();
  expect(store()).toMatchObject({ failedRuns: 0, lastSuccessAt: expect.any(Number) });
});

it("goes on with a restore where the line broke, for as long as more arrives", async () => {
  // Random text hardly shrinks when packed, so the archive stays large enough for the download to
  // report progress in between, where it can be cut.
  const texts = Array.from({ length: 3000 }, () => uuid().repeat(9));
  const { app, backUp, saved, history } = await annasPhone(texts);
  await backUp();
  await app.chatDbLazy.wipeChatDb();
  const { network } = app.testPlatform;
  const arrived: number[] = [];
  let breaks = 0;
  const getLink = vi.spyOn(app.backupApi, "getDownloadUrl");
  await app.restoreBackup(app.currentStay(), await saved(), { kind: "cloud" }, undefined, (progress) => {
    if (progress.stage !== "downloading") return;
    arrived.push(progress.done);
    // Cuts are made only in the middle of the download, and at most twice. At 0 nothing would have
    // arrived to go on from, and at the total nothing would be left to fetch.
    if (progress.done === 0 || progress.done === progress.total || breaks === 2) return;
    breaks += 1;
    // Taking the route away breaks the open connection; the next line lets new ones through at
    // once.
    network.route(backend.origin, null);
    network.route(backend.origin, backend.origin);
  });
  // One address for the start and one after each of the two breaks.
  expect(getLink).toHaveBeenCalledTimes(3);
  // Equal to its sorted copy, so progress never fell back, as it would if a download began again
  // from zero.
  expect(arrived).toEqual([...arrived].sort((a, b) => a - b));
  expect(await history()).toHaveLength(3000);
});

it("asks for another address when the browser has used one up by a repeat of its own", async () => {
  const { app, backUp, restore } = await annasPhone();
  await backUp();
  // Turns down a single transfer: the handler removes itself before it answers, so the next
  // address works.
  app.testPlatform.transfers.answer(() => {
    app.testPlatform.transfers.answer(null);
    return { status: 403 };
  });
  expect(await restore({ kind: "cloud" })).toEqual(["hello"]);
});

it("writes no row from a damaged download, and removes what a killed run has left", async () => {
  const { app, backUp, restore, history, cachedFiles } = await annasPhone();
  await backUp();
  // Stands for the file of a run that was killed before it could clean up. The check for an empty
  // cache below covers it as well as the damaged download.
  app.testPlatform.files.put(`${app.cacheDir}/backup-1-killed.jsonl`, "hello");
  app.testPlatform.transfers.answer(() => ({ status: 200, data: "not the archive" }));
  // The checksum is compared before rows are imported, so the database is still empty afterwards.
  await expect(restore({ kind: "cloud" })).rejects.toThrow("SHA256_MISMATCH");
  expect([await history(), cachedFiles()]).toEqual([[], []]);

  await app.withTemporaryFile("jsonl", async (path) => {
    app.testPlatform.files.put(path, "in use");
    // The sweep has to tell leftovers from files in use. Deleting this one would pull the archive
    // from under a running backup or restore.
    await app.sweepArchiveFiles();
    expect(cachedFiles()).toEqual([path]);
  });
});

it("counts a backup whose upload breaks off with the session as one that has outlasted its user", async () => {
  const { app, backUp } = await annasPhone();
  app.testPlatform.transfers.answer(async () => {
    await app.auth().clearAuth();
    // By itself a 403 would look like a used-up address. As the session ended during the upload,
    // the run has to report that its stay is over instead of trying again.
    return { status: 403 };
  });
  await expect(backUp()).rejects.toMatchObject({ code: "STAY_OVER" });
});

it.each([
  ["backup", "exportPage"],
  ["restore", "importRows"],
] as const)("a %s that outlasts its stay touches nothing of the next one", async (run, step) => {
  const { app, backUp, restore, history, store, cachedFiles } = await annasPhone(
    Array.from({ length: 600 }, (_, n) => `secret ${n}`),
  );
  await backUp();
  // The cast is needed because the two methods take different arguments, and the step is known
  // only when the case runs.
  const original = app.chatDbLazy[step] as (...args: unknown[]) => Promise<never>;
  // The real step finishes first. Then the user signs out and another signs up, and only after
  // that does the old run get its result, so it wakes up in a stranger's stay.
  vi.spyOn(app.chatDbLazy, step).mockImplementationOnce(async (...args: unknown[]) => {
    const result = await original(...args);
    await app.auth().clearAuth();
    await signUp(app, backend, "boris");
    await store().hydrate();
    // Marks a backup of the second user as running. If the old run tidied up as usual, it would
    // set this back to idle, which the last check would notice.
    store().setActivity("backingUp");
    return result;
  });

  await expect(run === "backup" ? backUp() : restore({ kind: "cloud" })).rejects.toMatchObject({
    code: "STAY_OVER",
  });
  // Neither exported text nor imported rows of the first user may be left where the second one
  // could see them.
  expect([await history(), cachedFiles()]).toEqual([[], []]);
  expect(await app.fetchBackupState()).toEqual({ type: "backup.backupEmpty" });
  expect(store()).toMatchObject({ activity: "backingUp", progress: null, lastSuccessAt: null });
});

it("a backup that was under way at a sign-out does not go on for the same user's next sign-in", async () => {
  const { app, backUp, store } = await annasPhone();
  const { exportPage } = app.chatDbLazy;
  // The same user comes back before the page is exported, so a comparison of user ids would find
  // nothing wrong. The run has to be tied to the stay in which it began.
  vi.spyOn(app.chatDbLazy, "exportPage").mockImplementationOnce(async (...args) => {
    await app.auth().clearAuth();
    await signIn(app, "annika");
    return exportPage(...args);
  });
  await expect(backUp()).rejects.toMatchObject({ code: "STAY_OVER" });
  expect(await app.fetchBackupState()).toEqual({ type: "backup.backupEmpty" });
  expect(store()).toMatchObject({ activity: "idle", lastSuccessAt: null });
});
