/*
 * Renders the security screens against a fake platform and checks what a user would see: texts,
 * alerts, and the stack of routes that is left. Requests are answered from one table that the
 * setup fills and the tests change, often between two steps, to let a server's state move on under
 * an open screen. Other state is put straight into the stores. The setup signs in the same user
 * with a primary phone, a set PIN and a saved backup, so a test states just what differs from
 * that.
 */
import { fireEvent, screen } from "@testing-library/react";
import { beforeEach, describe, expect, it, onTestFinished, vi } from "vitest";
import { renderScreen } from "../../tests/support/renderScreen";
import { later, ok, refusal } from "../../tests/support/scriptedPhone";
import { resetShell, settle, user } from "../../tests/support/shellState";
import { useChatStore } from "../chatdata/chatData";
import { type ScriptedAnswer, testPlatform } from "../platform/testing";
import { setActiveAccount } from "../session/account/accountScope";
import { useAuthStore } from "../session/account/authStore";
import { beginStay, endStay } from "../session/account/stay";
import { forgetRememberedPin, rememberedPin, rememberPin } from "../session/pin/rememberedPin";
import type { PrimarySwitchPending } from "../wire/account";
import type { SavedBackup } from "../wire/backup";
import { deviceLockSession, startDeviceLock } from "./account/deviceLock";
import { PinSetupRequiredRoute, PinSetupRoute } from "./account/pin/PinSetupScreen";
import { deleteAccount } from "./account/proof/deleteAccount";
import { PasswordSetupScreen } from "./account/proof/PasswordSetupScreen";
import { SettingsSecurityScreen } from "./account/settings/SettingsSecurityScreen";
import { useBackupStore } from "./backup/backupStore";
import { deriveCloudKek, randomKeyB64, wrapKey } from "./backup/keys/backupCrypto";
import { ensureCloudKey } from "./backup/keys/keyStorage";
import { type KeyNews, NO_RECOVERY_KEY } from "./backup/keys/recoveryKey";
import { changeRecoveryKey } from "./backup/keys/recoveryKeyStorage";
import { refreshBackupState } from "./backup/restoreQuestion";
import { BackupScreen } from "./backup/screens/BackupScreen";
import { NewRecoveryKeyScreen } from "./backup/screens/NewRecoveryKeyScreen";
import { RestoreBackupScreen } from "./backup/screens/RestoreBackupScreen";
import { DevicesScreen } from "./devices/DevicesScreen";
import { useDevicesStore } from "./devices/devicesStore";
import { primarySwitchApi } from "./primarySwitch/primarySwitchApi";
import { usePrimarySwitchStore } from "./primarySwitch/primarySwitchStore";
import { PrimarySwitchRequestScreen } from "./primarySwitch/screens/PrimarySwitchRequestScreen";

const WRAPS = { iv: "", sha256: "", wrappedByCloud: "", wrappedByRecovery: "" };
const VERSION = { backupId: "b", createdAt: "2026-01-01T00:00:00.000Z", size: 1, ...WRAPS };
const BACKUP: SavedBackup = {
  type: "backup.backup",
  versions: [VERSION],
  wrappedRecoveryKey: "",
  pin: { type: "backupPinSet" },
};

/**
 * The request as the old phone sees it. It has no transfer key, and the cast lets it leave out
 * fields that these tests do not need.
 */
const REQUEST = {
  type: "primarySwitchPending",
  switchId: "s",
  isNewDevice: false,
  transferKey: null,
} as PrimarySwitchPending;

/**
 * Keyed by the path without "/api/", and looked up when the request is made, so an entry changed
 * in mid-test counts from the next request. A promise as the entry holds its request open until
 * the test resolves it. A path with no entry is answered with an empty ok.
 */
let answers: Record<string, ScriptedAnswer | Promise<ScriptedAnswer>>;

/**
 * getByRole throws unless exactly one button matches, so a press also checks that the button is
 * there and is the only one of that name.
 */
const press = (name: string | RegExp) => settle(() => screen.getByRole("button", { name }).click());
const type = (label: string, value: string) =>
  settle(() => fireEvent.change(screen.getByLabelText(label), { target: { value } }));
/**
 * Puts a random recovery key into the user's storage. With "added" as the news, the screen has a
 * replacement to tell about; with "known" it has none.
 */
const keepRecoveryKey = (news: KeyNews = "known") =>
  changeRecoveryKey("anna", () => ({ ...NO_RECOVERY_KEY, key: randomKeyB64(), news }));
/**
 * Lists the alerts still open. One that has been answered is no longer among them, which is why
 * tests can expect just the title that came last.
 */
const alertTitles = () => testPlatform.alerts.shown.map(({ title }) => title);

/**
 * Options override the defaults, so unless a test names its route, any screen opened here stands
 * in the stack as "Backup", above "Main".
 */
async function open(...[Screen, options]: Parameters<typeof renderScreen>) {
  const view = renderScreen(Screen, { name: "Backup", over: ["Main"], ...options });
  await settle();
  return view;
}

// The answers are in place before anything can ask for them. The old stay is ended before a new
// one begins, so that runs of an earlier test do not count as this user's, and the backup store is
// read last, when the account is already active.
beforeEach(async () => {
  resetShell();
  vi.spyOn(console, "warn").mockReturnValue();
  answers = { "backup.getBackup": ok(BACKUP), "account.getPin": ok({ type: "accountPinSet" }) };
  testPlatform.http.answer(({ path }) => answers[path.replace("/api/", "")] ?? ok());
  useAuthStore.setState({ user: user(), deviceRole: "primary" });
  useChatStore.setState({ e2eeState: "this-device" });
  await setActiveAccount("anna");
  deviceLockSession.reset();
  forgetRememberedPin();
  endStay();
  beginStay("anna");
  await useBackupStore.getState().hydrate();
});

describe("the backup screen", () => {
  it("does not overwrite a backup that was never restored, even when its state has failed to load", async () => {
    answers["backup.getBackup"] = "network";
    await open(BackupScreen);
    // The line is mended only after the screen has settled, so the screen starts from a failed
    // read. The press must still lead to the question, and not to a run that replaces the saved
    // backup.
    answers["backup.getBackup"] = ok(BACKUP);
    await press("Создать копию сейчас");
    await vi.waitFor(() => expect(alertTitles()).toEqual(["Заменить сохранённую копию?"]));
  });

  it("ends a run whose question for the PIN was open when the screen went", async () => {
    // Marks the history as this phone's own, so that the run goes past the question about
    // replacing the backup and gets as far as the PIN.
    useBackupStore.getState().noteOwnHistory();
    const { unmount } = await open(BackupScreen);
    await press("Создать копию сейчас");
    await screen.findByText("Введите PIN Zuna, чтобы продолжить копии.");
    unmount();
    // The run notices the unmounting asynchronously. It has to end idle, or later runs would find
    // the store busy, and the need for a PIN stays noted so that it can be asked for again.
    await vi.waitFor(() =>
      expect(useBackupStore.getState()).toMatchObject({ activity: "idle", pinNeeded: "continue" }),
    );
    expect(alertTitles()).toEqual([]);
  });

  // With "continue" the row that asks for the PIN must be missing. With "protect" the line about
  // the unprotected backup must be shown instead.
  it.each([
    ["continue", null],
    ["protect", /^Установлен, но копию пока не защищает/],
  ] as const)("does not ask for a PIN (%s) beside a line that says there is none", async (reason, line) => {
    answers["backup.getBackup"] = ok({ ...BACKUP, pin: { type: "backupPinNone" } });
    useBackupStore.getState().setPinNeeded(reason);
    await open(BackupScreen);
    // getByText throws when nothing matches, so it needs no expect around it. The same goes for
    // the other bare calls in these tests.
    if (line) screen.getByText(line);
    else expect(screen.queryByText("Ввести PIN Zuna")).toBeNull();
  });

  it("tells of a recovery key that has replaced the user's, until they have seen it", async () => {
    answers["backup.getBackup"] = ok({ type: "backup.backupEmpty" });
    await keepRecoveryKey("added");
    await open(BackupScreen);
    await press("Показать ключ");
    screen.getByText("Новый ключ восстановления");
    await press("Готово");
    // Reads the state again after the key was seen, to show that a refresh does not bring the
    // notice back.
    await settle(refreshBackupState);
    expect(screen.queryByText("Показать ключ")).toBeNull();
  });

  it("does not call the old key new when another run has come before the replacement", async () => {
    answers["backup.getBackup"] = ok({ type: "backup.backupEmpty" });
    await keepRecoveryKey();
    await open(BackupScreen);
    await press(/^Ключ восстановления/);
    await press("Сменить ключ");
    // The other run begins while the confirmation is open, so a check made only before the
    // question would miss it. The user is told that the key has stayed as it was.
    await settle(() => useBackupStore.getState().setActivity("backingUp"));
    // This presses the alert's button; the press before it was on the screen's button of the same
    // name.
    await settle(() => testPlatform.alerts.press("Сменить ключ"));
    expect(alertTitles()).toEqual(["Ключ не сменился"]);
  });
});

// Each row holds the answer, the routes below the notice and the routes left after it. Showing the
// key adds "Backup" to a lone "Main", but does not add a second one where it is already there.
it.each([
  ["Позже", ["Main"], ["Main"]],
  ["Показать ключ", ["Main"], ["Main", "Backup"]],
  ["Показать ключ", ["Main", "Backup"], ["Main", "Backup"]],
] as const)(
  "the news of another recovery key, answered with %s, is put off until the next start",
  async (answer, over, left) => {
    useBackupStore.getState().setHasNewRecoveryKey(true);
    const { stack } = await open(NewRecoveryKeyScreen, {
      name: "NewRecoveryKey",
      over: [...over],
      routes: { Backup: null },
    });
    await press(answer);
    expect(stack()).toEqual(left);
    // Both flags stay true: the news itself is not used up by either answer, only kept quiet for
    // now.
    expect(useBackupStore.getState()).toMatchObject({
      hasNewRecoveryKey: true,
      isNewRecoveryKeyPutOff: true,
    });
  },
);

it("a restore that fails after its PIN dialog was dismissed says so", async () => {
  await ensureCloudKey("anna");
  const unlocking = later<ScriptedAnswer>();
  // Holds the unlocking open, so that the dialog can be dismissed while the request is under way.
  // The failure then has no dialog to appear in and must come as an alert.
  answers["backup.unlock"] = unlocking.promise;
  await open(BackupScreen);
  await press("Восстановить");
  await settle(() => testPlatform.alerts.press("Восстановить"));
  await type("Введите PIN Zuna", "1111");
  await press("Отмена");
  await settle(() => unlocking.resolve("network"));
  await vi.waitFor(() => expect(alertTitles()).toEqual(["Не получилось"]));
});

it("a restore whose version the phone's keys do not open goes on with the recovery key", async () => {
  await ensureCloudKey("anna");
  // Wraps a random key under another random one, not under the cloud key stored on this phone. The
  // unlocking itself succeeds, so what fails is the opening of the version, and asking for the PIN
  // again would not help.
  const wrappedByCloud = await wrapKey(await deriveCloudKek(randomKeyB64()), randomKeyB64());
  answers["backup.getBackup"] = ok({ ...BACKUP, versions: [{ ...VERSION, wrappedByCloud }] });
  answers["backup.unlock"] = ok({ secret: randomKeyB64() });
  await open(BackupScreen);
  await press("Восстановить");
  await settle(() => testPlatform.alerts.press("Восстановить"));
  await type("Введите PIN Zuna", "1111");
  await screen.findByPlaceholderText("XXXX-XXXX-…");
  screen.getByText(/^На этом телефоне нет ключа от копии/);
});

it("the restore offer keeps the field for the recovery key when the backup's state is read again", async () => {
  await ensureCloudKey("anna");
  useBackupStore.getState().setRemote(BACKUP);
  await open(RestoreBackupScreen);
  await press("Ввести ключ восстановления");
  // A copy with equal contents but a new identity, as a fresh read would give. A screen that
  // started over at each new object would lose the field here.
  await settle(() => useBackupStore.getState().setRemote({ ...BACKUP }));
  screen.getByPlaceholderText("XXXX-XXXX-…");
});

it("the restore offer leads back from the recovery key to the PIN, and does not claim that the key is needed", async () => {
  await ensureCloudKey("anna");
  useBackupStore.getState().setRemote(BACKUP);
  await open(RestoreBackupScreen);
  // Goes back once by the button and once by the system's gesture. The second round opens the
  // field again, which also shows that the first has really returned to the PIN.
  for (const goBack of [() => press("Назад"), () => settle(testPlatform.back)]) {
    await press("Ввести ключ восстановления");
    expect(screen.queryByText(/^Ключ от копии не приехал/)).toBeNull();
    await goBack();
    expect(screen.queryByPlaceholderText("XXXX-XXXX-…")).toBeNull();
  }
  await press("Восстановить");
  await screen.findByLabelText("Введите PIN Zuna");
});

it("the restore offer blames no PIN for a broken line, and keeps it typed", async () => {
  await ensureCloudKey("anna");
  useBackupStore.getState().setRemote(BACKUP);
  answers["account.checkPin"] = "network";
  await open(RestoreBackupScreen);
  await press("Восстановить");
  await type("Введите PIN Zuna", "1111");
  // The message is expected in two places at once, and neither of them speaks of a wrong PIN. The
  // digits stay in the field, so a retry needs no typing.
  await vi.waitFor(() => expect(screen.getAllByText(/^Не получилось. Проверьте соединение/)).toHaveLength(2));
  expect(screen.getByLabelText("Введите PIN Zuna")).toHaveProperty("value", "1111");
});

it("the restore offer asks for a PIN when the remembered one is refused, and for the key once it is locked", async () => {
  await ensureCloudKey("anna");
  useBackupStore.getState().setRemote(BACKUP);
  rememberPin("anna", "0000");
  // The remembered PIN is tried first and refused, which must clear it and open the field for
  // typing one.
  answers["account.checkPin"] = refusal(400, "ACCOUNT_PIN_INVALID");
  const { stack } = await open(RestoreBackupScreen);
  // The system's back does not leave the offer: the stack is the same afterwards.
  await settle(testPlatform.back);
  expect(stack()).toEqual(["Main", "Backup"]);

  await press("Восстановить");
  await screen.findByLabelText("Введите PIN Zuna");
  expect(rememberedPin("anna")).toBeNull();
  // From here the PIN itself is accepted, but the unlocking is locked. No PIN can help then, so
  // the field for the recovery key has to appear.
  answers["account.checkPin"] = ok();
  answers["backup.unlock"] = refusal(400, "BACKUP_PIN_LOCKED");
  await type("Введите PIN Zuna", "1111");
  await screen.findByPlaceholderText("XXXX-XXXX-…");
});

it("the security settings ask again after a minute in the background, and leave when refused", async () => {
  const stop = startDeviceLock();
  // The lock has to accept at first, or the settings would not open at all.
  testPlatform.deviceLock.answer(true);
  const { stack } = await open(SettingsSecurityScreen);
  screen.getByText("Задать пароль");

  // From now on every question would be refused. After 59 seconds both routes are still there, so
  // nothing was asked; after 60 the question comes, is refused, and only "Main" is left.
  testPlatform.deviceLock.answer(false);
  const leftAt = 1_800_000_000_000;
  for (const [awayMs, routes] of [
    [59_000, 2],
    [60_000, 1],
  ] as const) {
    // Fixes the clock at the moment of leaving, so that the time away is exact and does not depend
    // on how fast the test runs. It is restored in each round, before the next one sets it anew.
    const now = vi.spyOn(Date, "now").mockReturnValue(leftAt);
    await settle(() => testPlatform.appState.set("background"));
    now.mockReturnValue(leftAt + awayMs);
    await settle(() => testPlatform.appState.set("active"));
    now.mockRestore();
    expect(stack()).toHaveLength(routes);
  }
  stop();
});

it("the security settings learn at the user's return that the wait of a PIN's reset is over", async () => {
  answers["account.getPin"] = ok({ type: "accountPinResetPending", resetAt: "2030-01-01T00:00:00.000Z" });
  await open(SettingsSecurityScreen);
  screen.getByText(/^PIN Zuna будет сброшен/);
  answers["account.getPin"] = ok({ type: "accountPinNone" });
  // Nothing on the screen is pressed: the move to the background and back is what makes it read
  // the PIN's state again.
  await settle(() => testPlatform.appState.set("background"));
  await settle(() => testPlatform.appState.set("active"));
  screen.getByText("Не задан");
});

it("whoever has started fresh learns what a forgotten PIN takes with it before it goes", async () => {
  await useBackupStore.getState().update({ freshStartAt: 1 });
  await open(SettingsSecurityScreen);
  // The row opens the PIN screen, where the warning has to be shown once the user says it is
  // forgotten, before any reset is asked for.
  await press(/^PIN Zuna/);
  await press("Забыл PIN");
  await screen.findByText(/открыть её останется ключом восстановления/);
});

describe("the PIN screen", () => {
  it("locks the current PIN's cells for the server's pause", async () => {
    // The pause is in seconds: 120 is shown as 2 minutes, and the field is read-only for as long.
    answers["account.checkPin"] = refusal(400, "ACCOUNT_PIN_INVALID", { retryAfter: 120 });
    await open(PinSetupRoute, { params: { mode: "change" } });
    await type("Введите текущий PIN", "0000");
    screen.getByText("Неверный PIN Zuna.");
    screen.getByText("Следующая попытка через 2 мин");
    expect(screen.getByLabelText("Введите текущий PIN")).toHaveProperty("readOnly", true);
  });

  // The second column lists what lies above the settings at the end. An empty list stands for
  // going back, a name for a screen that came on top while the PIN was being saved.
  it.each([
    ["left", []],
    ["covered by a new phone's request", ["PrimarySwitchRequest"]],
  ] as const)("closes no other screen when its answer comes after it was %s", async (_, above) => {
    const saving = later<ScriptedAnswer>();
    answers["backup.getBackup"] = ok({ type: "backup.backupEmpty" });
    answers["account.setPin"] = saving.promise;
    const { navigation, stack } = await open(PinSetupRoute, {
      params: { mode: "set" },
      over: ["Main", "SettingsSecurity"],
      routes: { PrimarySwitchRequest: null },
    });
    // Four digits are enough to move on, so no button is pressed between the two entries or after
    // them.
    for (const label of ["Придумайте PIN", "Повторите PIN"]) await type(label, "1234");
    await settle(() => (above[0] ? navigation.navigate(above[0]) : navigation.goBack()));
    await settle(() => saving.resolve(ok({ type: "accountPinSet" })));
    // In the first case a late close would take the settings away too. In the second, the PIN
    // screen has to go from beneath the request, which itself stays on top.
    expect(stack()).toEqual(["Main", "SettingsSecurity", ...above]);
  });

  // The account says that a PIN is required while the server's answer from the setup says that one
  // is set. The server wins, and the flag is lowered.
  it("lifts the demand for a PIN that turns out to be set", async () => {
    useAuthStore.setState({ user: user({ pinRequired: true }) });
    await open(PinSetupRequiredRoute);
    expect(useAuthStore.getState().user?.pinRequired).toBe(false);
  });
});

it("a password change turns to the PIN when the server insists, and back to it when the last call refuses it", async () => {
  // While a reset is pending the screen begins with a code. The server refuses that with a demand
  // for the PIN, and after the alert the flow goes on from the PIN's field.
  answers["account.getPin"] = ok({ type: "accountPinResetPending", resetAt: "2030-01-01T00:00:00.000Z" });
  answers["account.requestPasswordChangeCode"] = refusal(400, "ACCOUNT_PIN_REQUIRED");
  answers["account.changePassword"] = refusal(400, "ACCOUNT_PIN_INVALID");
  await open(PasswordSetupScreen);
  await press("Получить код");
  await settle(() => testPlatform.alerts.press("OK"));
  await type("PIN Zuna", "1234");
  for (const label of ["Пароль", "Повторите пароль"]) await type(label, "battery staple");
  await press("Задать пароль");
  // The field is back and empty, so the refused digits cannot be sent again by a mere press.
  expect(screen.getByLabelText("PIN Zuna")).toHaveProperty("value", "");
});

it("a new password closes the notice of a denial that has asked for it", async () => {
  const { stack } = await open(PasswordSetupScreen, {
    name: "PasswordSetup",
    over: ["Main", "PrimarySwitchDenied"],
  });
  await type("PIN Zuna", "1234");
  for (const label of ["Пароль", "Повторите пароль"]) await type(label, "battery staple");
  await press("Задать пароль");
  // Both the password screen and the notice below it are gone; closing the top one alone would
  // leave the user before a notice already dealt with.
  expect(stack()).toEqual(["Main"]);
});

// In the second row the account was already deleted by a call whose answer got lost, and the
// refusal's reason is the proof of it. It counts as success.
it.each([
  ["when its wipe fails twice", ok()],
  [
    "when only the refusal of a repeated call tells",
    refusal(403, "SESSION_REVOKED", { reason: "account_deleted" }),
  ],
])("a deleted account is signed out even %s", async (_, answer) => {
  answers["account.deleteAccount"] = answer;
  // The wipe of the storage fails at both attempts, and the session in memory must end
  // nevertheless, with the deletion as its reason.
  const clearAuth = vi.fn(() => Promise.reject(new Error("no storage")));
  useAuthStore.setState({ clearAuth });
  await deleteAccount({ pin: "1234" });
  expect(clearAuth).toHaveBeenCalledTimes(2);
  expect(useAuthStore.getState()).toMatchObject({ user: null, sessionEndReason: "account_deleted" });
});

it.each([
  ["a backup", BACKUP, /восстановить из резервной копии/],
  ["no backup", { type: "backup.backupEmpty" }, /останутся только на этом телефоне/],
])("whoever does not move the chats learns what that means with %s", async (_, backup, text) => {
  answers["backup.getBackup"] = ok(backup);
  usePrimarySwitchStore.getState().setState(REQUEST);
  await open(PrimarySwitchRequestScreen);
  await press("Не переносить");
  // Matching against an array also checks its length, so exactly one alert may be open.
  expect(testPlatform.alerts.shown).toMatchObject([{ message: expect.stringMatching(text) }]);
});

it("a denial without an answer can be repeated although the switch is gone, and ends in what the intruder knew", async () => {
  // Under fake timers vi.waitFor moves the clock on at each check, so pauses before the failure is
  // shown need not be sat through.
  vi.useFakeTimers({ shouldAdvanceTime: true, advanceTimeDelta: 500 });
  // Registered at once, so that real timers return even when an expectation below throws.
  onTestFinished(() => void vi.useRealTimers());
  const deny = async () => {
    await press("Это не я");
    await settle(() => testPlatform.alerts.press("Это не я"));
  };
  answers["account.cancelPrimarySwitch"] = "network";
  usePrimarySwitchStore.getState().setState(REQUEST);
  const { stack } = await open(PrimarySwitchRequestScreen, {
    name: "PrimarySwitchRequest",
    over: ["Main"],
    routes: { PrimarySwitchDenied: null },
  });
  await deny();
  // The switch disappears while the denial has no answer yet. The screen must stay open for the
  // second attempt, though the store no longer holds a request.
  await settle(() => usePrimarySwitchStore.getState().setState({ type: "primarySwitchNone" }));
  await vi.waitFor(() => expect(alertTitles()).toEqual(["Не получилось"]));
  await settle(() => testPlatform.alerts.press("OK"));

  answers["account.cancelPrimarySwitch"] = ok({
    type: "primarySwitchDenied",
    entry: { type: "entryPassword" },
  });
  await deny();
  // The notice takes the place of the request, so going back from it leads to "Main" and not to a
  // request already denied.
  expect(stack()).toEqual(["Main", "PrimarySwitchDenied"]);
});

it("a denial tells what the intruder knew, though their phone withdrew while the owner was asked to confirm it", async () => {
  answers["account.cancelPrimarySwitch"] = ok({
    type: "primarySwitchDenied",
    entry: { type: "entryPassword" },
  });
  usePrimarySwitchStore.getState().setState(REQUEST);
  const { stack } = await open(PrimarySwitchRequestScreen, {
    name: "PrimarySwitchRequest",
    over: ["Main"],
    routes: { PrimarySwitchDenied: null },
  });
  await press("Это не я");
  // The withdrawal comes between the question and its confirmation. The confirmed denial must
  // still be sent, because only its answer says how the other phone got in.
  await settle(() => usePrimarySwitchStore.getState().setState({ type: "primarySwitchNone" }));
  await settle(() => testPlatform.alerts.press("Это не я"));
  expect(stack()).toEqual(["Main", "PrimarySwitchDenied"]);
});

it("the old phone tells when it has stopped sending its chats, so that the new one can be confirmed otherwise", async () => {
  // A hand-over with progress counts as running. Once the progress is null while the switch is
  // still there, the sending has ended without an approval, and the server has to hear of it.
  usePrimarySwitchStore.setState({
    state: { ...REQUEST, isHandedOver: true },
    progress: { stage: "encrypting" },
  });
  // The spy only watches: the real call goes through and gets the default ok.
  const cancel = vi.spyOn(primarySwitchApi, "cancelTransfer");
  await open(PrimarySwitchRequestScreen);
  expect(cancel).not.toHaveBeenCalled();
  await settle(() => usePrimarySwitchStore.getState().setProgress(null));
  expect(cancel).toHaveBeenCalledWith("s");
});

it("the list of devices is read anew whenever it is opened: it may be older than this phone's push token", async () => {
  const device = { deviceId: "phone", deviceName: "", platform: "Android", lastSeenAt: "", role: "primary" };
  answers["account.getAuthorizations"] = ok([{ ...device, hasPushToken: false }]);
  // Fills the store with the older list before the screen opens. A screen that was content with a
  // loaded list would still say that the token is missing.
  await settle(() => useDevicesStore.getState().refresh());
  answers["account.getAuthorizations"] = ok([{ ...device, hasPushToken: true }]);
  await open(DevicesScreen);
  expect(screen.queryByText(/^Push-токена нет/)).toBeNull();
});

it("a linked device offers to end neither the primary phone, nor a waiting one, nor everything at once", async () => {
  useAuthStore.setState({ linked: true });
  const device = { deviceName: "", platform: "Android", lastSeenAt: "", hasPushToken: true };
  answers["account.getAuthorizations"] = ok([
    { ...device, deviceId: "phone", role: "primary" },
    { ...device, deviceId: "new phone", role: "pending" },
    { ...device, deviceId: "other tablet", role: "linked" },
  ]);
  await open(DevicesScreen);
  // Comparing the whole list of buttons proves the absences too: the single one left belongs to
  // the other linked device, and there is none for ending everything.
  expect(screen.getAllByRole("button").map(({ textContent }) => textContent)).toEqual(["Отвязать"]);
});
