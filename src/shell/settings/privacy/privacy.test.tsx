/*
 * Tests the privacy page through what it shows, and the contact sync's view function through a
 * table. The permission and sync modules are mocked whole, while the presence and phone book calls
 * are spied on one by one. The phone book store is the real one, so the tests can set the user's
 * choice and see what a flip of the switch leaves there.
 */
import { screen } from "@testing-library/react";
import { beforeEach, describe, expect, it, vi } from "vitest";
import { renderScreen } from "../../../../tests/support/renderScreen";
import { later } from "../../../../tests/support/scriptedPhone";
import { resetShell, settle } from "../../../../tests/support/shellState";
import { presenceApi } from "../../../chatdata/directory/presenceApi";
import {
  type ContactsAccess,
  contactsAccess,
  requestContactsPermission,
} from "../../../chats/phoneBook/permission";
import { phoneBookApi } from "../../../chats/phoneBook/phoneBookApi";
import { lastSyncAt, usePhoneBookStore } from "../../../chats/phoneBook/phoneBookStore";
import { syncPhoneBook, whenPhoneBookUploadEnded } from "../../../chats/phoneBook/sync";
import { Linking } from "../../../foundation/trackedToolkit";
import { testPlatform } from "../../../platform/testing";
import type { Privacy } from "../../../wire/account";
import { phoneBookSyncView } from "./phoneBookSyncView";
import { SettingsPrivacyScreen } from "./SettingsPrivacyScreen";

// Both modules are mocked automatically: their functions do nothing and return undefined until a
// test gives them a result.
vi.mock("../../../chats/phoneBook/permission");
vi.mock("../../../chats/phoneBook/sync");

beforeEach(() => {
  vi.restoreAllMocks();
  vi.resetAllMocks();
  // Has to come after the two resets, which would wipe this answer; the page reads the access as
  // soon as it opens and needs a promise back.
  vi.mocked(contactsAccess).mockResolvedValue("denied");
  resetShell();
});

const shows = (text: string | RegExp) => screen.queryByText(text) !== null;
const press = (name: RegExp) => settle(() => screen.getByRole("button", { name }).click());
const alerts = () => testPlatform.alerts.shown.map(({ message }) => message);

/**
 * Waits after rendering, so that the reads started by the page's focus have ended before a test
 * looks at it.
 */
async function open() {
  const routes = { Devices: null, BlockedUsers: null };
  const view = renderScreen(SettingsPrivacyScreen, { name: "SettingsPrivacy", routes });
  await settle();
  return view;
}

describe("the time last seen", () => {
  // Wraps a value the way the API client answers, with status and headers around the data.
  const answer = (lastSeen: Privacy["lastSeen"]) => ({ status: 200, headers: {}, data: { lastSeen } });

  // Takes the user's two steps: a press on the row opens the alert, then the button with the
  // audience's text is pressed in it.
  async function choose(audience: string) {
    await press(/^Время захода/);
    await settle(() => testPlatform.alerts.press(audience));
  }

  it("is read again at every return to the page, also after a failure", async () => {
    // The first read fails and every later one succeeds, which tells the opening of the page from
    // the return to it.
    vi.spyOn(presenceApi, "getPrivacy")
      .mockRejectedValueOnce(new Error())
      .mockResolvedValue(answer("nobody"));
    const { navigation, route } = await open();
    expect(shows("Кто видит, когда вы были в сети")).toBe(true);
    // A failed read stays quiet: the row keeps its loading text and no alert appears.
    expect(alerts()).toEqual([]);

    await press(/^Заблокированные/);
    expect(route().name).toBe("BlockedUsers");
    await settle(navigation.goBack);
    expect(shows("Кто видит: Никто")).toBe(true);
  });

  it("shows what the server has stored, not what was asked for", async () => {
    const setPrivacy = vi.spyOn(presenceApi, "setPrivacy");
    // The server first answers "contacts" although "nobody" is asked for, and fails from the
    // second call on.
    setPrivacy.mockResolvedValueOnce(answer("contacts")).mockRejectedValue(new Error());
    await open();
    await choose("Никто");
    expect(setPrivacy).toHaveBeenCalledWith({ lastSeen: "nobody" });
    expect(shows("Кто видит: Мои контакты")).toBe(true);

    // The failed save raises the alert, and the row keeps the audience from the answer before.
    await choose("Никто");
    expect(alerts()).toEqual(["Не удалось сохранить"]);
    expect(shows("Кто видит: Мои контакты")).toBe(true);
  });
});

describe("the contact sync", () => {
  const flip = () => settle(() => screen.getByRole("switch").click());
  const isOn = () => screen.getByRole("switch").getAttribute("aria-checked") === "true";

  // Sets the choice and the access before the page opens and returns the mocks, so that a test can
  // change an answer later on. The permission request is refused unless a test says otherwise.
  async function openWithPhoneBook(syncEnabled: boolean, access: ContactsAccess) {
    usePhoneBookStore.getState().setSyncEnabled(syncEnabled);
    // Any value but 0 will do: turning the switch on must put it back to 0, and only then can the
    // test see the change.
    void lastSyncAt().change(() => 1);
    const book = {
      contactsAccess: vi.mocked(contactsAccess).mockResolvedValue(access),
      requestContactsPermission: vi.mocked(requestContactsPermission).mockResolvedValue(false),
      revokeConsent: vi
        .spyOn(phoneBookApi, "revokeConsent")
        .mockResolvedValue({ status: 200, headers: {}, data: {} }),
      syncPhoneBook: vi.mocked(syncPhoneBook).mockResolvedValue("synced"),
    };
    await open();
    return book;
  }

  // An undefined access stands for one still being read. With the sync enabled the switch then
  // shows on, but the button for syncing now stays hidden until the access is known to be granted.
  // toEqual treats an undefined hint like a missing one.
  it.each([
    [false, "granted", false, undefined, false, "enable"],
    [false, "blocked", false, undefined, false, "openSettings"],
    [false, undefined, false, undefined, false, "requestAccess"],
    [true, "granted", true, undefined, true, "enable"],
    [true, undefined, true, undefined, false, "enable"],
    [true, "denied", false, "noAccess", false, "requestAccess"],
    [true, "unavailable", false, "noAccess", false, "openSettings"],
    [true, "blocked", false, "blockedInSettings", false, "openSettings"],
  ] as const)("enabled: %s, access %s", (enabled, access, switchOn, hint, syncNowVisible, onEnable) => {
    expect(phoneBookSyncView(enabled, access)).toEqual({ switchOn, hint, syncNowVisible, onEnable });
  });

  it.each([
    ["revokes the consent once a running upload has ended", false, 1],
    ["keeps the consent when the switch is on again by then", true, 0],
  ])("%s", async (_, turnsOnAgain, revocations) => {
    // This upload stays unfinished until the test resolves it, which leaves room to flip the
    // switch in between.
    const upload = later();
    vi.mocked(whenPhoneBookUploadEnded).mockReturnValue(upload.promise);
    const { revokeConsent } = await openWithPhoneBook(true, "granted");
    await flip();
    expect(isOn()).toBe(false);
    // The switch is off at once, but the consent must outlive the running upload.
    expect(revokeConsent).not.toHaveBeenCalled();

    // The choice counts as it stands when the upload ends, not as it stood when the switch was
    // turned off.
    if (turnsOnAgain) await flip();
    await settle(upload.resolve);
    expect(revokeConsent).toHaveBeenCalledTimes(revocations);
  });

  it("asks for the access, and uploads in silence once it is given", async () => {
    const book = await openWithPhoneBook(false, "denied");
    await flip();
    // The refusal leaves the user's choice stored, so the hint appears while the switch still
    // shows off.
    expect(shows(/^Нет доступа к контактам/)).toBe(true);
    expect(book.syncPhoneBook).not.toHaveBeenCalled();

    // Both answers must change: the request decides whether an upload starts, and the access read
    // after it decides what the switch shows.
    book.requestContactsPermission.mockResolvedValue(true);
    book.contactsAccess.mockResolvedValue("granted");
    await flip();
    expect(isOn()).toBe(true);
    expect(lastSyncAt().known).toBe(0);
    expect(book.syncPhoneBook).toHaveBeenCalledOnce();
    // The outcome of this upload is dropped by turnOn; only a sync by hand reports one.
    expect(alerts()).toEqual([]);
  });

  it("sends a blocked user to the system's settings, and reads the access again on return", async () => {
    const openSettings = vi.spyOn(Linking, "openSettings").mockResolvedValue();
    const book = await openWithPhoneBook(false, "blocked");
    await flip();
    expect(openSettings).toHaveBeenCalledOnce();
    // Going to the system's settings is not a choice yet, so the sync must not be stored as
    // enabled.
    expect(usePhoneBookStore.getState().syncEnabled).toBe(false);

    book.contactsAccess.mockResolvedValue("granted");
    // Coming back from the background makes the page read the access again, without leaving the
    // screen.
    testPlatform.appState.set("background");
    await settle(() => testPlatform.appState.set("active"));
    await flip();
    expect(isOn()).toBe(true);
    // With the access already granted, turning on only marks an upload as due and does not start
    // one itself.
    expect(book.syncPhoneBook).not.toHaveBeenCalled();
  });

  it.each([
    ["synced", ["Контакты синхронизированы"]],
    ["empty", ["В телефонной книге нет номеров"]],
    ["no-permission", ["Разрешите приложению читать контакты"]],
    ["failed", ["Не удалось синхронизировать контакты"]],
    ["skipped", []],
  ] as const)("tells of a sync by hand that ends as %s", async (outcome, messages) => {
    const { syncPhoneBook } = await openWithPhoneBook(true, "granted");
    syncPhoneBook.mockResolvedValue(outcome);
    await press(/^Синхронизировать/);
    expect(alerts()).toEqual(messages);
  });
});
