import { render, screen, waitFor } from "@testing-library/react";
import { useState } from "react";
import { beforeEach, describe, expect, it, vi } from "vitest";
import { later, ok } from "../../tests/support/scriptedPhone";
import {
  ACTIVE_CALL,
  ACTIVE_GROUP_CALL,
  CALL,
  DIALLING,
  INVITE,
  JOINING,
  resetShell,
  setCalls,
  setSession,
  settle,
  user,
} from "../../tests/support/shellState";
import { useCallStore } from "../calls/state/callStore";
import { useChatStore } from "../chatdata/chatData";
import { useContactsStore } from "../chats/contacts/contactsStore";
import { useContactsDisclosurePrompt } from "../chats/phoneBook/disclosure";
import { useServiceChatStore } from "../chats/service/serviceChatStore";
import { t } from "../foundation/i18n/translate";
import { areScreensInSight } from "../foundation/inSight";
import { Alert, Modal, Text } from "../foundation/trackedToolkit";
import { Notifications } from "../platform/notifications";
import { testPlatform } from "../platform/testing";
import { useBackupStore } from "../security/backup/backupStore";
import { checkRestoreOffer } from "../security/backup/restoreQuestion";
import { useDeviceLinkStore } from "../security/link/deviceLinkStore";
import { takeLinkTransfer } from "../security/link/tabletSide";
import { takeTransferIfAny } from "../security/primarySwitch/switchFlows";
import { useLateHistoryStore } from "../security/transfer/untilTaken";
import { clearActiveAccount, setAccountItem, setActiveAccount } from "../session/account/accountScope";
import { useBootstrapStore } from "../session/account/bootstrapStore";
import { beginStay } from "../session/account/stay";
import { useUpdateStore } from "../session/config/updateStore";
import { useLanguageStore } from "../session/language/languageStore";
import { App } from "./App";
import { keptSignUp, useSignUpDraftStore } from "./auth/signUp/signUpDraft";
import { useUrgentQuestion } from "./navigation/effects/useQuestions";
import { markBootstrapStarting } from "./startup/bootstrap/runner";

/**
 * Vitest lifts vi.mock calls above the imports, so what their factories use must be lifted with
 * them. `note` gives an async function that records its name when it is called, not when it is
 * made.
 */
const { calls, note } = vi.hoisted(() => {
  const calls: string[] = [];
  return { calls, note: (name: string) => async () => void calls.push(name) };
});

vi.mock("../engine/chatEngine", () => ({ startChat: note("startChat"), stopChat: note("stopChat") }));
// The stop is recorded by the function that startUpdates returns, so "stopUpdates" shows that the
// App has kept that function and called it.
vi.mock("../engine/updates/updatesService", () => ({
  startUpdates() {
    calls.push("startUpdates");
    return () => void calls.push("stopUpdates");
  },
}));
vi.mock("../chats/phoneBook/sync", () => ({ syncPhoneBookIfDue: async () => "skipped" }));
vi.mock("../security/backup/backupService", () => ({ maybeAutoBackup: note("maybeAutoBackup") }));
vi.mock("../location/live/liveSharing", () => ({ reconcileLiveSharing: note("reconcileLiveSharing") }));
vi.mock("../media/queue/mediaQueue", () => ({
  startMediaQueue: note("startMediaQueue"),
  stopMediaQueue: note("stopMediaQueue"),
}));
// Registration is recorded only once the promise passed in has resolved. If the App passed on a
// rejected permission request, the name would be missing.
vi.mock("../session/push/pushRegistration", () => ({
  keepPushRegistered(permissionAsked: Promise<void>) {
    void permissionAsked.then(note("registerForPushes"));
    return () => undefined;
  },
}));
vi.mock("../notifications/presses", () => ({
  applyInitialNotification: note("applyInitialNotification"),
}));
vi.mock("../security/backup/restoreQuestion");
vi.mock("../security/link/phoneSide", () => ({
  sendOwedHistory: note("sendOwedHistory"),
  owedSkips: { start: () => () => undefined },
}));
vi.mock("../security/link/tabletSide");
vi.mock("../security/primarySwitch/refreshPrimarySwitch");
vi.mock("../security/primarySwitch/switchFlows");
vi.mock("../calls/oneToOne/ActiveCall", () => ({ ActiveCall: () => "in a call" }));
vi.mock("../calls/group/overlay/GroupActiveCall", () => ({ GroupActiveCall: () => "in a meeting" }));
// useState keeps the title from the first render, so a new language shows only if the navigator is
// mounted anew. The last test depends on this.
vi.mock("./navigation/AppNavigator", () => ({ AppNavigator: () => useState(t("tabs.chats"))[0] }));

beforeEach(async () => {
  resetShell();
  // By default there is neither a backup to offer nor a history to take. Tests that need one
  // override these answers before they sign in.
  vi.mocked(checkRestoreOffer).mockResolvedValue(false);
  vi.mocked(takeLinkTransfer).mockResolvedValue(null);
  vi.mocked(takeTransferIfAny).mockResolvedValue(null);
  useContactsDisclosurePrompt.setState({ visible: false });
  useUrgentQuestion.setState({ isAsked: false });
  useBackupStore.setState(useBackupStore.getInitialState());
  useServiceChatStore.setState({ hydrate: async () => undefined, refresh: note("refreshServiceChat") });
  useContactsStore.setState({ hydrate: note("hydrateContacts") });
  useLanguageStore.getState().setChoice("ru");
  await settle(() => render(<App />));
});

/**
 * Empties the array in place, because the mocks hold that same array, and returns a copy, because
 * the next use would empty the result as well. Only what the given change sets off is therefore in
 * the answer.
 */
async function callsOf(change: () => unknown): Promise<string[]> {
  calls.length = 0;
  await change();
  await settle();
  return [...calls];
}

const signIn = () => setSession({ user: user(), deviceRole: "primary" });

/**
 * Goes through the background first, so that the App sees a change to active and not merely the
 * state it already had.
 */
function comeBack() {
  testPlatform.appState.set("background");
  testPlatform.appState.set("active");
}

// The order matters only for the first eight names; what is recorded after them is cut off. The
// second return to the foreground checks that a signed-out App no longer reacts to it.
it("starts a user's services in their order, and stops them all at sign-out", async () => {
  expect((await callsOf(signIn)).slice(0, 8)).toEqual([
    "hydrateContacts",
    "refreshServiceChat",
    "startUpdates",
    "startChat",
    "startMediaQueue",
    "reconcileLiveSharing",
    "maybeAutoBackup",
    "applyInitialNotification",
  ]);
  expect(await callsOf(comeBack)).toEqual(["reconcileLiveSharing", "maybeAutoBackup"]);
  expect(await callsOf(() => setSession({ user: null }))).toEqual([
    "stopUpdates",
    "stopMediaQueue",
    "stopChat",
  ]);
  expect(await callsOf(comeBack)).toEqual([]);
});

// Both the kept copy and the draft in the store must be gone, since either could bring the form
// back.
it("forgets at a sign-in whose sign-up had begun on this phone", async () => {
  const sent = { authHash: "hash", delivered: true, mailedAt: Date.now() };
  const form = { displayName: "Vera", userName: "vera_k", email: "vera@zuna.test", password: "12345678" };
  const consent = { terms: true, personalData: true };
  useSignUpDraftStore.getState().start({ ...sent, ...form, consent });
  await settle(signIn);
  expect([keptSignUp(), useSignUpDraftStore.getState().draft]).toEqual([undefined, undefined]);
});

// An exact list also proves what did not happen: no start or stop of updates or chat. It is sorted
// because the order of these four does not matter here.
it("keeps the connection through a profile edit, which only loads and registers again", async () => {
  await signIn();
  const afterEdit = await callsOf(() => setSession({ user: user({ displayName: "Anya" }) }));
  expect(afterEdit.sort()).toEqual([
    "hydrateContacts",
    "maybeAutoBackup",
    "refreshServiceChat",
    "registerForPushes",
  ]);
});

// The approval changes only the role, yet "startUpdates" must be recorded again after it, as
// callsOf has dropped the earlier one. The other names may come in any order and with others
// between them.
it("gives a pending device updates and pushes only, until it is let in", async () => {
  expect(await callsOf(() => setSession({ user: user(), deviceRole: "pending" }))).toEqual([
    "hydrateContacts",
    "startUpdates",
    "applyInitialNotification",
    "registerForPushes",
  ]);
  const afterApproval = await callsOf(() => setSession({ deviceRole: "primary" }));
  expect(afterApproval).toEqual(
    expect.arrayContaining(["startUpdates", "startChat", "reconcileLiveSharing", "maybeAutoBackup"]),
  );
});

// The bootstrap has to be marked before the sign-in, or the services would start their loads at
// once. Its failure then sets off the one step that was held back.
it("leaves the loads to a running bootstrap, and catches up as soon as that fails", async () => {
  await settle(() => markBootstrapStarting("anna"));
  const duringBootstrap = await callsOf(signIn);
  expect(duringBootstrap).not.toContain("refreshServiceChat");
  expect(duringBootstrap).not.toContain("reconcileLiveSharing");
  expect(await callsOf(() => settle(() => useBootstrapStore.setState({ phase: "failed" })))).toEqual([
    "reconcileLiveSharing",
  ]);
});

it("registers for pushes even when the permission cannot be asked for", async () => {
  vi.spyOn(Notifications, "requestPermission").mockRejectedValueOnce(new Error("no prompt"));
  expect(await callsOf(signIn)).toContain("registerForPushes");
});

// Storage is filled before the sign-in, as an earlier run would have left it. The server still
// lists anna as ringing, and requests for other paths fail as if there were no network.
it("rings on when it was closed under a group's ring", async () => {
  const invited = [{ userId: "anna", inviteState: "ringing" }];
  testPlatform.http.answer(({ path }) =>
    path === "/api/phone.getGroupCall" ? ok({ type: "groupCall", invited }) : "network",
  );
  await setActiveAccount("anna");
  await setAccountItem("groupCallInvite", JSON.stringify(INVITE));
  beginStay("anna");
  await signIn();
  await waitFor(() => expect(useCallStore.getState().incomingGroupCall).toMatchObject(INVITE));
  // The account set above is cleared so that the following tests do not start with it.
  await clearActiveAccount();
});

describe("the history of another device", () => {
  const MOVED = { conversations: 1, messages: 42, reactions: 0 };
  const enter = (linked = false) => setSession({ user: user(), deviceRole: "primary", linked });
  const announced = () => testPlatform.alerts.shown.map(({ title }) => title);

  // This runs after the outer beforeEach and overrides its answer: in this group a backup is on
  // offer unless a test says otherwise.
  beforeEach(() => {
    useChatStore.setState({ e2eeState: "this-device" });
    vi.mocked(checkRestoreOffer).mockResolvedValue(true);
  });

  // The flag `linked` decides which source is asked: takeLinkTransfer for a linked device,
  // takeTransferIfAny for the other. The last column is whether the backup is still offered after
  // the history has arrived. The 42 in the message is the number of messages in MOVED.
  it.each([
    [true, takeLinkTransfer, "Чаты с телефона на месте", false],
    [false, takeTransferIfAny, "Теперь этот телефон основной", true],
  ])(
    "is announced, and hides no open question about the backup (linked: %s)",
    async (linked, take, title, isRestoreOffered) => {
      vi.mocked(take).mockResolvedValue(MOVED);
      await enter(linked);
      expect(testPlatform.alerts.shown).toMatchObject([{ title, message: expect.stringContaining("42") }]);
      expect(useBackupStore.getState()).toMatchObject({ isRestoreOffered });
    },
  );

  // The 410 makes the history lost for good, while the question about the backup fails just once.
  // Coming back asks that again, and the answer from beforeEach, true, now gets through.
  it("gives way to the offer of a backup when it cannot arrive any more", async () => {
    vi.mocked(takeTransferIfAny).mockRejectedValue({ response: { status: 410 } });
    vi.mocked(checkRestoreOffer).mockRejectedValueOnce(new Error("503"));
    await enter();
    await settle(comeBack);
    expect(useBackupStore.getState().isRestoreOffered).toBe(true);
    expect(useLateHistoryStore.getState().isLost).toBe(true);
  });

  // A stay in the late-history store marks that the history is still awaited. It must be there
  // after the 503 and gone once the second attempt has delivered.
  it("is asked for again as soon as the user returns", async () => {
    vi.mocked(takeTransferIfAny).mockRejectedValueOnce(new Error("503")).mockResolvedValue(MOVED);
    await enter();
    expect(useLateHistoryStore.getState().stay).not.toBeNull();
    await settle(comeBack);
    expect(announced()).toEqual(["Теперь этот телефон основной"]);
    expect(useLateHistoryStore.getState().stay).toBeNull();
  });

  // The failed stage stands for the screen still being open; resetting the store closes it.
  // Recording starts only at the reset, so the sending cannot have come from the sign-in.
  it("goes to a tablet that was left waiting as soon as the screen that let it in is closed", async () => {
    await enter();
    const { setPhoneStage, reset } = useDeviceLinkStore.getState();
    await settle(() => setPhoneStage({ kind: "failed", message: "" }));
    expect(await callsOf(() => settle(reset))).toEqual(["sendOwedHistory"]);
  });

  // The promise is held open until after the sign-out, so the history arrives when nobody is left
  // to be told about it.
  it("is not announced after a sign-out", async () => {
    const history = later<typeof MOVED>();
    vi.mocked(takeTransferIfAny).mockReturnValue(history.promise);
    await enter();
    await setSession({ user: null });
    await settle(() => history.resolve(MOVED));
    expect(announced()).toEqual([]);
  });
});

// textContent joins neighbouring texts without a space, hence "Чатыin a call". Patterns anchored
// at both ends prove that the preparation screen is gone. The one for a group's ring is not
// anchored and only asks that this screen be there.
it.each([
  [{ incomingGroupCall: INVITE }, /Подготовка приложения/],
  [{ incomingCall: CALL }, /^Чаты$/],
  [{ dialling: DIALLING }, /^Чаты.*BorisСоединение…/],
  [{ joining: JOINING }, /^Чаты.*TeamСоединение…/],
  [{ activeCall: ACTIVE_CALL }, /^Чатыin a call$/],
  [{ activeCall: ACTIVE_GROUP_CALL }, /^Чатыin a meeting$/],
])("during the bootstrap, with %j, shows %s", async (ringing, text) => {
  await settle(() => markBootstrapStarting("anna"));
  await setCalls(ringing);
  await waitFor(() => expect(document.body.textContent).toMatch(text));
});

// The gallery is hidden by style and not unmounted, as getByText would throw if it were gone.
// While the ring lasts, the alert is withheld and the back button does not reach the window, so
// onClose stays at 0. Afterwards the alert is answered first, and the next back closes the window:
// 1.
it.each([{ incomingCall: CALL }, { incomingGroupCall: INVITE }])(
  "puts open windows away for %j, and brings them back",
  async (ringing) => {
    const onClose = vi.fn();
    render(
      <Modal onRequestClose={onClose}>
        <Text>gallery</Text>
      </Modal>,
    );
    Alert.alert("question");
    const isShown = () => getComputedStyle(screen.getByText("gallery")).visibility !== "hidden";

    await setCalls(ringing);
    testPlatform.back();
    expect([testPlatform.alerts.shown, isShown(), onClose.mock.calls.length]).toEqual([[], false, 0]);
    await setCalls({});
    testPlatform.alerts.press("OK");
    testPlatform.back();
    expect([isShown(), onClose.mock.calls.length]).toEqual([true, 1]);
  },
);

// An element counts as covered when it or an ancestor is inert. Each step puts a layer over the
// last: the failed bootstrap covers the screens, and the disclosure card covers the bootstrap's.
// An incoming call removes the card and leaves the screens uncovered, even when a call is being
// dialled at the same time.
it("keeps the keyboard away from whatever an overlay covers", async () => {
  const isCovered = (text: string) => screen.getByText(text).closest("[inert]") !== null;
  expect(isCovered("Чаты")).toBe(false);

  await settle(() => useBootstrapStore.setState({ phase: "failed" }));
  expect(["Чаты", "Войти офлайн"].map(isCovered)).toEqual([true, false]);
  await settle(() => useContactsDisclosurePrompt.setState({ visible: true }));
  expect(["Войти офлайн", "Не сейчас"].map(isCovered)).toEqual([true, false]);
  await setCalls({ incomingCall: CALL });
  expect([isCovered("Чаты"), screen.queryByText("Не сейчас")]).toEqual([false, null]);
  await setCalls({ dialling: DIALLING });
  expect(isCovered("Чаты")).toBe(true);
  await setCalls({ dialling: DIALLING, incomingCall: CALL });
  expect([isCovered("Чаты"), screen.queryByTestId("calling")]).toEqual([false, null]);
});

// Cards and alerts are withheld while the question is open, not dropped. During a call only the
// alert raised in that call shows, and it is withheld again when the call ends. The answer brings
// back both cards and then the three alerts in the order they were raised.
it("keeps an urgent question clear of windows and cards until it is answered, through a call too", async () => {
  const ask = (isAsked: boolean) => settle(() => useUrgentQuestion.setState({ isAsked }));
  await settle(() => {
    useBootstrapStore.setState({ phase: "failed" });
    useContactsDisclosurePrompt.setState({ visible: true });
  });
  Alert.alert("before");
  const onTop = () => [
    ...screen.queryAllByText(/^(Войти офлайн|Не сейчас)$/).map(({ textContent }) => textContent),
    ...testPlatform.alerts.shown.map(({ title }) => title),
  ];
  await ask(true);
  Alert.alert("meanwhile");
  expect(onTop()).toEqual([]);
  await setCalls({ activeCall: ACTIVE_CALL });
  Alert.alert("in the call");
  expect(onTop()).toEqual(["in the call"]);
  await setCalls({});
  expect(onTop()).toEqual([]);

  await ask(false);
  expect(onTop()).toEqual(["Войти офлайн", "Не сейчас", "before", "meanwhile", "in the call"]);
});

// The question is asked first, so the demanded update has to come out on top of something already
// open.
it("puts an update that the server demands before an urgent question, which it would not let the user answer", async () => {
  await settle(() => useUrgentQuestion.setState({ isAsked: true }));
  await settle(() => useUpdateStore.getState().noteUpgradeRequired({ storeUrl: "", minBuild: 0 }));
  expect(getComputedStyle(screen.getByText("Нужно обновить приложение")).visibility).not.toBe("hidden");
});

// The cover is compared together with the result, so a failure names the state that caused it.
// Clearing the calls must bring the screens back in sight before the failed bootstrap is tried, or
// its false would prove nothing.
it("counts nothing as seen that lies under a call, a ring or the bootstrap", async () => {
  const covers = [
    { incomingCall: CALL },
    { incomingGroupCall: INVITE },
    { dialling: DIALLING },
    { joining: JOINING },
    { activeCall: ACTIVE_CALL },
  ];
  for (const calls of covers) {
    await setCalls(calls);
    expect([calls, areScreensInSight()]).toEqual([calls, false]);
  }
  await setCalls({});
  expect(areScreensInSight()).toBe(true);
  await settle(() => useBootstrapStore.setState({ phase: "failed" }));
  expect(areScreensInSight()).toBe(false);
});

// getByText throws when the text is missing, so it serves as the assertion.
it("builds its screens anew in a new language", async () => {
  await settle(() => useLanguageStore.getState().setChoice("en"));
  screen.getByText("Chats");
});
