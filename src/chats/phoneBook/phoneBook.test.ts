/*
 * Tests the upload, the names and the disclosure card against a scripted platform. The upload API,
 * the database handle and analytics are mocked, while the stores and the permission flow are the
 * real ones. Each test starts signed in as anna, with permission granted, the switch on, three
 * numbers in the book and batches of two, so a plain upload takes two requests.
 */
import { beforeEach, describe, expect, it, onTestFinished, vi } from "vitest";
import { fullUser, later } from "../../../tests/support/scriptedPhone";
import { chatDbLazy } from "../../chatdata/db/handle";
import { trackError } from "../../foundation/diagnostics/analytics";
import { now } from "../../platform/clock";
import { testPlatform } from "../../platform/testing";
import { useAuthStore } from "../../session/account/authStore";
import { authUserFromFull } from "../../session/account/authUser";
import { beginStay, endStay } from "../../session/account/stay";
import { useAppConfigStore } from "../../session/config/appConfigStore";
import {
  answerContactsDisclosure,
  registerContactsDisclosureHost,
  useContactsDisclosurePrompt,
} from "./disclosure";
import { buildPhoneBookMap, listPhoneBookContacts, loadPhoneBookNames } from "./names";
import { requestContactsPermission } from "./permission";
import { phoneBookApi } from "./phoneBookApi";
import { isPhoneBookDue, lastSyncAt, usePhoneBookStore } from "./phoneBookStore";
import { syncPhoneBook, whenPhoneBookUploadEnded } from "./sync";

vi.mock("./phoneBookApi");
// `getKv` has no answer of its own, which `hydrateBook` treats as no snapshot.
vi.mock("../../chatdata/db/handle", () => ({ chatDbLazy: { getKv: vi.fn(), setKv: vi.fn(async () => {}) } }));
vi.mock("../../foundation/diagnostics/analytics");

const store = usePhoneBookStore.getState;
const importContacts = vi.mocked(phoneBookApi.importContacts);
const confirmImport = vi.mocked(phoneBookApi.confirmImport);
const hashed = (importHash: string) => ({ status: 200, headers: {}, data: { importHash } });
const person = (displayName: string, ...phoneNumbers: string[]) => ({
  givenName: "",
  familyName: "",
  displayName,
  phoneNumbers,
});
const signInAs = (id: string, phoneNumber: string | null = null) =>
  useAuthStore.setState({ user: authUserFromFull(fullUser(id, { phoneNumber }), null) });

beforeEach(() => {
  endStay();
  beginStay("anna");
  // Has to come before `mockImplementation` below, which it would otherwise wipe out.
  vi.resetAllMocks();
  testPlatform.reset();
  testPlatform.permissions.set("READ_CONTACTS", "granted");
  testPlatform.phoneBook.set([person("A", "+79001110001", "+79001110002"), person("B", "+79001110003")]);
  usePhoneBookStore.setState(usePhoneBookStore.getInitialState());
  // Goes through the setter because `isPhoneBookDue` reads `uploadSwitch`, not the store's field.
  store().setSyncEnabled(true);
  useAppConfigStore.setState(({ config }) => ({ config: { ...config, contactsSyncBatchSize: 2 } }));
  // The current call is already counted, so the first answer is "h1" and the second "h2".
  importContacts.mockImplementation(async () => hashed(`h${importContacts.mock.calls.length}`));
  signInAs("anna");
});

describe("an upload", () => {
  it("chains its batches, with each valid number once and in the region of the user's own", async () => {
    signInAs("anna", "+4915112345678");
    // The user's German number makes "030 123456" into "+4930123456". "112" and the empty text are
    // dropped, and "+7 900 111-00-01" is the same number as the nameless person's first. Three
    // numbers remain, which makes batches of two and one.
    testPlatform.phoneBook.set([
      person("A", "030 123456", "112", "", "+7 900 111-00-01"),
      person("", "+79001110001", "+79001110002"),
    ]);
    // The second call starts while the first is running and gives way to it.
    expect(await Promise.all([syncPhoneBook(), syncPhoneBook()])).toEqual(["synced", "skipped"]);
    expect(importContacts.mock.calls).toEqual([
      [null, ["+4930123456", "+79001110001"]],
      ["h1", ["+79001110002"]],
    ]);
    expect(confirmImport).toHaveBeenCalledExactlyOnceWith("h2");
    expect(await isPhoneBookDue()).toBe(false);
  });

  it.each([
    ["empty", () => testPlatform.phoneBook.set([person("A", "12")])],
    ["failed", () => testPlatform.phoneBook.set(new Error("unreadable"))],
    ["no-permission", () => testPlatform.permissions.set("READ_CONTACTS", "blocked")],
    ["skipped", () => store().setSyncEnabled(false)],
  ])("ends as %s without a request", async (outcome, arrange) => {
    arrange();
    expect(await syncPhoneBook()).toBe(outcome);
    expect(importContacts).not.toHaveBeenCalled();
    expect([lastSyncAt().known, store().isSyncing]).toEqual([0, false]);
  });

  it("reports where it failed, and stays due", async () => {
    const response = { status: 400, data: { error: "IMPORT_HASH_INVALID" } };
    // Only the first batch succeeds; the rejection holds for every later call, so trying again
    // would not help either.
    importContacts
      .mockResolvedValueOnce(hashed("h"))
      .mockRejectedValue(Object.assign(new Error("no"), { response }));
    expect(await syncPhoneBook()).toBe("failed");
    expect(trackError).toHaveBeenCalledExactlyOnceWith(
      "phonebook_sync_failed",
      "stage=import entries=3 batch=2/2 http=400 code=IMPORT_HASH_INVALID err=no",
    );
    expect(await isPhoneBookDue()).toBe(true);
  });

  it.each([
    ["the switch is turned off", () => store().setSyncEnabled(false)],
    ["the user signs out", endStay],
  ])("sends no more once %s", async (_, interrupt) => {
    // Holds the first batch open, so that the interruption falls between its request and its
    // answer.
    const answer = later<ReturnType<typeof hashed>>();
    importContacts.mockReturnValueOnce(answer.promise);
    const outcome = syncPhoneBook();
    await vi.waitFor(() => expect(importContacts).toHaveBeenCalled());
    interrupt();
    // Reads `isSyncing` at the moment the wait ends. Withdrawing consent relies on this wait to
    // outlast a running upload.
    const wasRunningAtTheEnd = whenPhoneBookUploadEnded().then(() => store().isSyncing);
    // Answers on a later timer turn, when the wait above has already begun.
    setTimeout(answer.resolve, 0, hashed("h"));

    expect(await Promise.all([outcome, wasRunningAtTheEnd])).toEqual(["skipped", false]);
    // One batch, no confirmation and no tracked error: an interrupted upload is not reported as a
    // failure.
    expect(
      [importContacts, confirmImport, vi.mocked(trackError)].map(({ mock }) => mock.calls.length),
    ).toEqual([1, 0, 0]);
    expect(lastSyncAt().known).toBe(0);
  });

  it("stays off after a restart although the disk was full, and while the switch cannot be read", async () => {
    vi.spyOn(console, "warn").mockReturnValue();
    testPlatform.kv.fail(new Error("disk I/O error"));
    store().setSyncEnabled(false);
    testPlatform.kv.fail(null);
    // The write failed at first, so this waits until the "0" reaches the disk after all.
    await expect.poll(() => testPlatform.kv.dump(), { timeout: 3000 }).toEqual({ phoneBookSyncEnabled: "0" });

    // New module instances stand for the restart. The platform is imported again because the
    // restarted code uses the new instance, not the one imported at the top.
    vi.resetModules();
    const restarted = await import("./sync");
    const platform = await import("../../platform/testing");
    platform.testPlatform.kv.fail(new Error("disk I/O error"));
    // A failed read must not fall back to the store's initial value, which is on.
    expect(await restarted.syncPhoneBookIfDue()).toBe("skipped");
    platform.testPlatform.kv.fail(null);
    expect(await restarted.syncPhoneBookIfDue()).toBe("skipped");
  });

  // 72 hours are 72 × 60 × 60 × 1000 = 259,200,000 ms, and the comparison is strict, so only one
  // millisecond more makes it due.
  it.each([
    ["is not due exactly 72 hours after the last", 259_200_000, true, false],
    ["is due a moment later", 259_200_001, true, true],
    ["is never due with the switch off", 259_200_001, false, false],
  ])("%s", async (_, ageMs, isOn, isDue) => {
    // Freezes the date, so no time passes between storing the age and checking it, while real
    // timers keep running.
    vi.useFakeTimers({ toFake: ["Date"] });
    onTestFinished(() => void vi.useRealTimers());
    store().setSyncEnabled(isOn);
    await lastSyncAt().change(() => now() - ageMs);
    expect(await isPhoneBookDue()).toBe(isDue);
  });
});

describe("the names", () => {
  it("go by the digits as they are stored, and the later person wins", async () => {
    testPlatform.phoneBook.set([
      person("Old", "8 900 111"),
      { ...person("unused", "8-900-111", "", "+7 1"), givenName: "Anna", familyName: "Lee" },
      person("", "222"),
      person("No number"),
    ]);
    // "8 900 111" and "8-900-111" both become "8900111", where Anna Lee replaces Old. Her given
    // and family names win over the display name.
    expect(await buildPhoneBookMap()).toEqual({ "8900111": "Anna Lee", "71": "Anna Lee" });
    expect((await listPhoneBookContacts()).map(({ name }) => name)).toEqual(["Old", "Anna Lee"]);
  });

  it("come from the snapshot only until the book has been read, even an empty one", async () => {
    // `["2"]` has no name and 3 is no pair, so only the first item survives.
    vi.mocked(chatDbLazy.getKv).mockResolvedValue('[["1","Anna"],["2"],3]');
    await store().hydrateBook();
    expect(store().bookByPhone).toEqual({ "1": "Anna" });

    testPlatform.phoneBook.set(new Error("unreadable"));
    await loadPhoneBookNames();
    expect(store().bookByPhone).toEqual({ "1": "Anna" });

    // A refusal gives an empty book, where a failure gives none, so it replaces the names. That
    // empty object is not `EMPTY_PHONE_BOOK`, which keeps `hydrateBook` from bringing Anna back.
    testPlatform.permissions.set("READ_CONTACTS", "blocked");
    await loadPhoneBookNames();
    await store().hydrateBook();
    expect(store().bookByPhone).toEqual({});
  });
});

it("explains the upload before the system asks, and after a deferral only when the user begins", async () => {
  testPlatform.permissions.set("READ_CONTACTS", "denied");
  // Each card shown uses up one answer, in this order, so `3 - answers.length` counts the cards.
  const answers = [endStay, () => answerContactsDisclosure(false), () => answerContactsDisclosure(true)];
  const ask = async (interactive: boolean) => {
    // The system's answer stays "denied", so the next round reaches the disclosure again.
    testPlatform.permissions.answer("READ_CONTACTS", "denied");
    await requestContactsPermission({ interactive });
    return { cardsShown: 3 - answers.length, systemAsked: testPlatform.permissions.asked.length };
  };
  // Answers as soon as the card turns visible. This works because `showCard` queues its request
  // before it sets `visible`.
  onTestFinished(useContactsDisclosurePrompt.subscribe(({ visible }) => visible && answers.shift()?.()));

  // No host is registered yet, so there is neither a card nor a system request.
  expect(await ask(true)).toEqual({ cardsShown: 0, systemAsked: 0 });
  onTestFinished(registerContactsDisclosureHost());
  expect(await ask(false), "who signs out has not deferred it").toEqual({ cardsShown: 1, systemAsked: 0 });
  expect(await ask(false)).toEqual({ cardsShown: 2, systemAsked: 0 });
  // The deferral from the round before silences this one.
  expect(await ask(false)).toEqual({ cardsShown: 2, systemAsked: 0 });
  expect(await ask(true)).toEqual({ cardsShown: 3, systemAsked: 1 });
  // The accepted card is remembered, so the system is asked a second time without another card.
  expect(await ask(false)).toEqual({ cardsShown: 3, systemAsked: 2 });
});
