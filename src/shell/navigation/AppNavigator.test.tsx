/*
 * Mounts the real AppNavigator and checks where it takes the user when the session, calls,
 * questions or pending targets change. The tests write to the same stores that the navigator
 * reads, wrap each change in settle, and then compare the route in front or the whole root stack.
 * The screens themselves are replaced by a placeholder that has only a way out. The stores and the
 * navigation ref are shared by all tests, so the state is reset before each one, and whatever must
 * be true at the first drawing is set before start is called.
 */
import { screen } from "@testing-library/react";
import { beforeEach, describe, expect, it, vi } from "vitest";
import { renderThemed } from "../../../tests/support/renderThemed";
import {
  ACTIVE_CALL,
  ACTIVE_GROUP_CALL,
  CALL,
  INVITE,
  resetShell,
  setCalls,
  setSession,
  settle,
  user,
} from "../../../tests/support/shellState";
import { useChatStore } from "../../chatdata/chatData";
import { useUserDirectoryStore } from "../../chatdata/directory/userDirectoryStore";
import type { Conversations } from "../../chatdata/store/chatState";
import { useContactsStore } from "../../chats/contacts/contactsStore";
import { coverScreens } from "../../foundation/inSight";
import { lightColors } from "../../foundation/theme";
import { testPlatform } from "../../platform/testing";
import * as profileLinks from "../../profile/profileLinks";
import { type PendingNavTarget, usePendingNavStore } from "../../routes/pendingNavigation";
import { loadPinOffer, postponePinOffer } from "../../security/account/pin/pinOffer";
import { useBackupStore } from "../../security/backup/backupStore";
import { usePrimarySwitchStore } from "../../security/primarySwitch/primarySwitchStore";
import { setAccountItem, setActiveAccount } from "../../session/account/accountScope";
import { type AuthState, useAuthStore } from "../../session/account/authStore";
import { useBootstrapStore } from "../../session/account/bootstrapStore";
import { useAccountPinStore } from "../../session/pin/accountPinStore";
import type { PrimarySwitchState } from "../../wire/account";
import { markWelcomePending, shouldShowWelcome } from "../welcome/welcomeFlag";
import { AppNavigator } from "./AppNavigator";
import { useUrgentQuestion } from "./effects/useQuestions";
import { currentRoute, navigationRef, openRoute, openTab } from "./navigationRef";

/**
 * Vitest lifts the mock's factory above the imports, so what it refers to is hoisted too. A route
 * named in this set throws when its placeholder is drawn.
 */
const broken = vi.hoisted(() => new Set<string>());

// Where the user is taken does not depend on what the screens draw, so each is only its way out.
vi.mock("./lazyScreen", async () => {
  // Imported within the factory, because the factory can run before the file's own imports are
  // ready.
  const { WayOut } = await import("./WayOut");
  const { useRoute } = await import("../../platform/navigation");
  function Placeholder() {
    if (broken.has(useRoute().name)) throw new Error("broken");
    return (
      <div data-testid="screen">
        <WayOut />
      </div>
    );
  }
  // The argument is ignored: every lazy screen becomes the same placeholder and nothing of the
  // real one is loaded.
  return { lazyScreen: () => Placeholder };
});

beforeEach(() => {
  resetShell();
  usePrimarySwitchStore.setState({ state: null, loaded: false });
  useBackupStore.setState(useBackupStore.getInitialState());
});

const where = () => currentRoute()?.name;
/**
 * Names the routes of the root only. The tabs lie within "Main", so with the chat list in front
 * this gives ["Main"] while where() gives "Chats".
 */
const stack = () => navigationRef.getRootState()?.routes.map(({ name }) => name);
const setPhase = (phase: "running" | "failed" | "ready") =>
  settle(() => useBootstrapStore.setState({ phase }));
const setTarget = (target: PendingNavTarget) => settle(() => usePendingNavStore.getState().setTarget(target));
const setHydrated = (hydrated: boolean) => settle(() => useUserDirectoryStore.setState({ hydrated }));
const press = (name: string) => settle(() => screen.getByRole("button", { name }).click());

/**
 * Signs in a user on a primary device unless the argument says otherwise. It marks the directory
 * as read each time, so a test that wants it unread has to say so after this call.
 */
async function start(session: Partial<AuthState> = {}) {
  useAuthStore.setState({ isInitialized: true, user: user(), deviceRole: "primary", ...session });
  useUserDirectoryStore.setState({ hydrated: true });
  await settle(() => renderThemed(<AppNavigator />));
}

describe("the stage", () => {
  const needsPin = user({ pinRequired: true });

  // The rows with needsPin show the order of precedence: a pending device is quarantined before
  // any PIN is asked for, and a linked device is not asked at all.
  it.each<[string, Partial<AuthState>, string]>([
    ["nobody", { user: null }, "Login"],
    ["a user", {}, "Chats"],
    ["a pending device", { user: needsPin, deviceRole: "pending" }, "PrimarySwitchQuarantine"],
    ["a user who must set a PIN", { user: needsPin }, "PinSetupRequired"],
    ["that user's linked device", { user: needsPin, deviceRole: "linked" }, "Chats"],
  ])("of %s", async (_, session, route) => {
    await start(session);
    expect(where()).toBe(route);
  });

  it("shows nothing until the session is restored and the directory is read", async () => {
    await start({ isInitialized: false });
    expect(where()).toBeUndefined();
    // The two conditions are withheld in turn, first the session and now the directory, so that
    // neither is enough alone.
    await setHydrated(false);
    await setSession({ isInitialized: true });
    expect(where()).toBeUndefined();
    await setHydrated(true);
    expect(where()).toBe("Chats");
  });

  it("drops a user's screens at sign-out", async () => {
    await start();
    await settle(() => openRoute("Devices"));
    await setSession({ user: null });
    expect(stack()).toEqual(["Auth"]);
    await setSession({ user: user() });
    // Devices was open before the sign-out and must not come back with the next session.
    expect(stack()).toEqual(["Main"]);
  });

  it("withholds the required PIN screen under the bootstrap's overlay", async () => {
    // The phase is set before the first drawing, so the PIN screen has no moment in which it could
    // appear.
    await setPhase("failed");
    await start({ user: needsPin });
    expect(screen.queryByTestId("screen")).toBeNull();
    await setPhase("ready");
    screen.getByTestId("screen");
  });

  it("of a tablet begins at its link code", async () => {
    testPlatform.device.set({ isTablet: true });
    await start({ user: null });
    expect(where()).toBe("LinkThisDevice");
  });
});

it("hides the tabs that were left, where the Tab key would still find their buttons", async () => {
  await start();
  // Together with the chat list shown at the start, this visits all four tabs. They all stay
  // mounted, and only the last one may be visible.
  for (const name of ["Контакты", "Звонки", "Настройки"]) await press(name);
  const areVisible = screen.getAllByTestId("screen").map((tab) => tab.checkVisibility());
  expect(areVisible).toEqual([false, false, false, true]);
});

it("tells a screen reader which page has come to the front, and whose chat it is", async () => {
  await start();
  await press("Настройки");
  await settle(() => openRoute("Profile"));
  await settle(() => openRoute("ChatThread", { conversationId: "c", title: "Boris" }));
  // New parameters for the chat already in front are no change of page, so "Boris" is announced
  // once.
  await settle(() => navigationRef.setParams({ startSearch: true }));
  // While the screens are covered, going back to the profile is not announced. The announcement
  // follows when the cover is taken away, which is why the list is compared twice.
  const endCall = coverScreens();
  await settle(testPlatform.back);
  expect(testPlatform.announcements).toEqual(["Чаты", "Настройки", "Профиль", "Boris"]);
  await settle(endCall);
  expect(testPlatform.announcements.slice(4)).toEqual(["Профиль"]);
});

it("goes on with a number whose check was under way when the app was closed", async () => {
  await setActiveAccount("anna");
  const sent = { codeType: { type: "sentCodeTypeSms", length: 6 } };
  // The deadline lies a minute ahead, so the attempt is still open when the navigator is mounted
  // and is taken up again.
  const attempt = { kind: "sent", sent, deadlineMs: Date.now() + 60_000 };
  await setAccountItem("phoneAttempt", JSON.stringify(attempt));
  await start();
  expect(stack()).toEqual(["Main", "PhoneVerification"]);
});

describe("a screen that failed to load", () => {
  it("has a way back, and on a pending device a way out", async () => {
    // The stub lets the test see the press without the session really being cleared.
    const clearAuth = vi.fn(async () => {});
    await start({ clearAuth });
    await settle(() => openRoute("RestoreBackup"));
    await press("Назад");
    expect(stack()).toEqual(["Main"]);

    await setSession({ deviceRole: "pending" });
    await press("Выйти");
    expect(clearAuth).toHaveBeenCalledOnce();
  });
});

it("a screen that crashes takes no other with it, and can be opened again", async () => {
  // React reports a crash in drawing through console.error, which would clutter the output of a
  // test that provokes one.
  vi.spyOn(console, "error").mockReturnValue();
  await start();
  broken.add("RestoreBackup");
  await settle(() => openRoute("RestoreBackup"));
  screen.getByText("Что-то пошло не так");
  // Must come before the retry, or the placeholder would throw again.
  broken.clear();
  await press("Повторить");
  expect(screen.queryByText("Что-то пошло не так")).toBeNull();
  await press("Назад");
  expect(where()).toBe("Chats");
});

describe("a pending target", () => {
  // Devices is opened before each target arrives. The two chat targets lie directly over Main and
  // so close it, while the others are laid on top of it.
  it.each<[PendingNavTarget, string[], object | undefined]>([
    [
      { kind: "chat", conversationId: "c", title: "" },
      ["Main", "ChatThread"],
      { conversationId: "c", title: "Boris" },
    ],
    [{ kind: "serviceChat" }, ["Main", "ServiceChat"], undefined],
    [{ kind: "sharePicker" }, ["Main", "Devices", "SharePicker"], undefined],
    [{ kind: "missedWake", callerId: "b" }, ["Main", "Devices", "VendorPermissions"], { missedFrom: "b" }],
    [{ kind: "userByName", userName: "boris" }, ["Main", "Devices", "UserCard"], { userId: "b" }],
  ])("%j leads to %j", async (target, routes, params) => {
    // The first target comes with an empty title, and the expected "Boris" can only be taken from
    // this conversation.
    const conversations = { c: { id: "c", type: "group", title: "Boris" } } as unknown as Conversations;
    useChatStore.setState({ conversations });
    vi.spyOn(profileLinks, "resolveProfileLink").mockResolvedValue({ kind: "found", userId: "b" });
    await start();
    await settle(() => openRoute("Devices"));
    await setTarget(target);
    expect(stack()).toEqual(routes);
    expect(currentRoute()?.params).toEqual(params);
    // A target is used up once it has been followed; if it stayed, it could be followed again.
    expect(usePendingNavStore.getState().target).toBeUndefined();
  });

  it("opens a chat over the chat list, whichever tab was in front", async () => {
    await start();
    await settle(() => openTab("Chats"));
    await press("Настройки");
    await setTarget({ kind: "chat", conversationId: "c", title: "Boris" });
    // Settings was in front when the chat was opened, yet the way back leads to the chat list.
    await settle(testPlatform.back);
    expect(where()).toBe("Chats");
  });

  it("leaves a chat alone that is open already, and closes what lies over it", async () => {
    const target = { kind: "chat", conversationId: "c", title: "Boris" } as const;
    await start();
    await setTarget(target);
    // The key belongs to one instance of a route. The same key at the end proves that the first
    // thread was uncovered and not closed and opened afresh.
    const thread = navigationRef.getCurrentRoute()?.key;
    await settle(() => openRoute("UserCard", { userId: "b" }));
    await settle(() => openRoute("ChatThread", { conversationId: "d", title: "Vera" }));
    await setTarget(target);
    expect(stack()).toEqual(["Main", "ChatThread"]);
    expect(navigationRef.getCurrentRoute()?.key).toBe(thread);
  });

  it("waits through a sign-in during which the navigator is rebuilt", async () => {
    await start({ user: null });
    // With the directory unread, the target has to outlast both the sign-in and the wait for the
    // directory before it can be followed.
    await setHydrated(false);
    await setTarget({ kind: "calls" });
    await setSession({ user: user() });
    await setHydrated(true);
    expect(where()).toBe("Calls");
  });

  it.each([
    ["notFound", "Пользователь не найден"],
    ["failed", "Не удалось открыть профиль"],
  ] as const)("says so when a profile link ends as %s", async (kind, title) => {
    vi.spyOn(profileLinks, "resolveProfileLink").mockResolvedValue({ kind });
    await start();
    await setTarget({ kind: "userByName", userName: "boris" });
    expect(testPlatform.alerts.shown).toMatchObject([{ title }]);
    expect(stack()).toEqual(["Main"]);
  });
});

// One ringing screen takes the place of the other. The stack is never deeper than two here, so no
// ended call is left lying beneath.
describe("a ringing call", () => {
  it("wins over a group's invite, gives way to it, and closes when the ringing ends", async () => {
    await start();
    await setCalls({ incomingGroupCall: INVITE });
    await setCalls({ incomingCall: CALL, incomingGroupCall: INVITE });
    expect(stack()).toEqual(["Main", "IncomingCall"]);
    await setCalls({ incomingGroupCall: INVITE });
    expect(stack()).toEqual(["Main", "IncomingGroupCall"]);
    await setCalls({});
    expect(stack()).toEqual(["Main"]);
  });

  it("is not shown during another call", async () => {
    await start();
    await setCalls({ incomingCall: CALL, activeCall: ACTIVE_CALL });
    expect(stack()).toEqual(["Main"]);
  });

  it.each([{ incomingCall: CALL }, { incomingGroupCall: INVITE }])(
    "stays on top of whatever opens, which then waits beneath it (%j)",
    async (ringing) => {
      await start();
      await setCalls(ringing);
      // The route is read from the stack so that one body serves both kinds of call.
      const [, ringingRoute] = stack() ?? [];
      await settle(() => openRoute("Devices"));
      // The restore question is raised while the phone rings and must not show yet. It appears at
      // the end, once the calls are cleared.
      await settle(() => useBackupStore.getState().offerRestore());
      expect(stack()).toEqual(["Main", "Devices", ringingRoute]);
      await settle(() => openTab("Calls"));
      // Opening a tab closes Devices, but the ringing screen stays.
      expect(stack()).toEqual(["Main", ringingRoute]);
      await setCalls({});
      expect(stack()).toEqual(["Main", "RestoreBackup"]);
    },
  );
});

it("greets a new account after the bootstrap, and forgets to before it does", async () => {
  await markWelcomePending();
  await setPhase("running");
  await start();
  expect(where()).toBe("Chats");
  await setPhase("ready");
  expect(where()).toBe("Welcome");
  // The mark is already gone while the greeting is still on show, so the greeting does not depend
  // on being closed properly to be shown only once.
  expect(await shouldShowWelcome()).toBe(false);
});

it.each([
  [false, "PinSetup"],
  [true, "Chats"],
])("offers a PIN to an account without one (put off lately: %s)", async (postponed, route) => {
  // The server reports that the account has no PIN, so the only difference between the two rows is
  // whether the offer was put off.
  testPlatform.http.answer(() => ({ status: 200, data: { type: "accountPinNone" } }));
  await setActiveAccount("anna");
  // Has to come after the account is made active and before the offer is loaded, so that the
  // loading finds it.
  if (postponed) await postponePinOffer();
  await start({ pinSetupPostponed: false });
  await settle(loadPinOffer);
  expect(where()).toBe(route);
});

describe("a question", () => {
  // Each call stores a new state object with the same switch id, as a repeated reading of the same
  // switch would.
  const learn = (type: string, isNewDevice = false) => {
    const state = { type, switchId: "s", isNewDevice } as PrimarySwitchState;
    return settle(() => usePrimarySwitchStore.setState({ state }));
  };

  it("comes back over whatever is opened, until it is answered", async () => {
    await start();
    await learn("primarySwitchPending");
    await setTarget({ kind: "chat", conversationId: "c", title: "Boris" });
    expect(stack()).toEqual(["Main", "ChatThread", "PrimarySwitchRequest"]);
    await settle(() => openRoute("Devices"));
    expect(stack()).toEqual(["Main", "ChatThread", "Devices", "PrimarySwitchRequest"]);

    await learn("primarySwitchNone");
    // The answered question's screen is still in front, so it is left by going back. Had the
    // question still been open, it would have returned over Devices.
    await settle(testPlatform.back);
    expect(where()).toBe("Devices");
  });

  it("that may wait stays away once it was put off", async () => {
    await start({ deviceRole: null });
    await learn("primarySwitchPending", true);
    expect(where()).toBe("PrimarySwitch");
    // The id matches the one that learn uses, so reading the same switch again below must not
    // bring the question back.
    await settle(() => usePrimarySwitchStore.setState({ postponedId: "s" }));
    await settle(testPlatform.back);
    await learn("primarySwitchPending", true);
    expect(where()).toBe("Chats");
  });

  it("is no longer asked of a phone that has become the primary one before its switch was read anew", async () => {
    await start({ deviceRole: "pending" });
    await learn("primarySwitchPending", true);
    // The switch state still says pending at this point; the new role alone must silence the
    // question.
    await setSession({ deviceRole: "primary" });
    await setPhase("ready");
    expect(where()).toBe("Chats");
  });

  it("waits until the answer to the one before has been read", async () => {
    await start();
    await settle(() => useBackupStore.getState().offerRestore());
    await settle(() => useAccountPinStore.getState().setState({ type: "accountPinNone" }));
    // Own history withdraws the restore question, but its screen is still open. The PIN question,
    // raised meanwhile, waits until that screen is left and does not cover it.
    await settle(() => useBackupStore.getState().noteOwnHistory());
    expect(stack()).toEqual(["Main", "RestoreBackup"]);
    await settle(testPlatform.back);
    expect(stack()).toEqual(["Main", "PinSetup"]);
  });

  it("about a new recovery key gives way to all others, and comes again when there is another", async () => {
    const { setHasNewRecoveryKey: setNew, putOffNewRecoveryKey } = useBackupStore.getState();
    await start();
    await settle(() => setNew(true));
    await learn("primarySwitchPending");
    // The key's question was raised first and yet lies beneath the other, so the order of asking
    // does not decide which is in front.
    expect(stack()).toEqual(["Main", "NewRecoveryKey", "PrimarySwitchRequest"]);
    await learn("primarySwitchNone");
    await settle(testPlatform.back);
    expect(where()).toBe("NewRecoveryKey");

    await settle(putOffNewRecoveryKey);
    await settle(testPlatform.back);
    // Still the same key that was put off, so nothing is asked. Only after the value has gone to
    // false and back to true does it count as another.
    await settle(() => setNew(true));
    expect(where()).toBe("Chats");
    await settle(() => setNew(false));
    await settle(() => setNew(true));
    expect(where()).toBe("NewRecoveryKey");
    await setSession({ user: null });
    expect(stack()).toEqual(["Auth"]);
  });

  it("is urgent when it may be about a thief's phone, until its result has been read", async () => {
    const { isAsked } = useUrgentQuestion.getState();
    await start();
    await settle(() => useBackupStore.getState().offerRestore());
    // The first value is from before the start and the second from after the restore offer, which
    // is a question but not an urgent one.
    const seen = [isAsked, useUrgentQuestion.getState().isAsked];
    await learn("primarySwitchPending");
    seen.push(useUrgentQuestion.getState().isAsked);
    // The result's screen is opened before the switch is reported as over. That screen alone then
    // keeps the matter urgent, until the sign-out removes it.
    await settle(() => openRoute("PrimarySwitchDenied", { denied: {} as never }));
    await learn("primarySwitchNone");
    seen.push(useUrgentQuestion.getState().isAsked);
    await setSession({ user: null });
    seen.push(useUrgentQuestion.getState().isAsked);
    expect(seen).toEqual([false, false, true, true, false]);
  });
});

it("gives the system's bar the colour of what lies above it", async () => {
  const setNavigationBarColor = vi.fn(async () => {});
  // The native module is replaced before the start, because the first colour is set while the
  // navigator mounts.
  testPlatform.native.set("SystemBars", { setNavigationBarColor });
  await start();
  // With the tabs in front the colour is that of the tab bar, on a screen over them that of the
  // background, and during a group call a colour of its own. Only the last call is compared, so
  // repeated calls do no harm.
  expect(setNavigationBarColor).toHaveBeenLastCalledWith(lightColors.tabBar, false);
  await settle(() => openRoute("Devices"));
  expect(setNavigationBarColor).toHaveBeenLastCalledWith(lightColors.background, false);
  await setCalls({ activeCall: ACTIVE_GROUP_CALL });
  expect(setNavigationBarColor).toHaveBeenLastCalledWith("#1A2430", true);
});

it("counts on the tabs what waits there, but no messages of chats that are not listed yet", async () => {
  const conversations = { a: { id: "a", unreadCount: 3 } } as unknown as Conversations;
  useChatStore.setState({ conversations, pendingIncoming: { a: 2, unknown: 7 } });
  useContactsStore.setState({ incoming: [{ id: "boris" }] as never });
  await start();
  // Chat "a" has 3 unread messages and 2 on their way in, which makes 5; the 7 of the unknown chat
  // are left out. The single contact request gives the 1, and tabs with nothing waiting show no
  // number.
  expect(screen.getByTestId("tabBar").textContent).toBe("5Чаты1КонтактыЗвонкиНастройки");
});
