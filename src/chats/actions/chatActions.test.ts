/*
 * Runs the chat and group actions on a phone whose server answers from a script, then checks the
 * requests, the alerts and the store. `setUp` signs in and creates a direct chat and a group, so
 * each test starts from the same two conversations. Several tests hold an answer back with `later`
 * and change the chat meanwhile, to see that the answer does not undo newer state. The last block
 * builds the group actions by hand, with parts that fail on purpose.
 */
import { describe, expect, it, onTestFinished, vi } from "vitest";
import { later, ok, refusal, scriptedPhone } from "../../../tests/support/scriptedPhone";
import type { PostName } from "../../wire/api";
import { createGroupActions } from "./groupActions";

/**
 * Boris is in the group from the start; Vera is there to be added.
 */
const BORIS = { userId: "boris", name: "Борис" };
const VERA = { userId: "vera", name: "Вера" };

/** Anna's phone, with the direct chat "chat" and the group "group", both with Boris. */
async function setUp() {
  // Silenced because the refusals and failures staged here may be logged; restored when the test
  // that called `setUp` ends.
  const warn = vi.spyOn(console, "warn").mockImplementation(() => undefined);
  onTestFinished(() => warn.mockRestore());
  const phone = await scriptedPhone({
    load: async () => ({
      ...(await import("../../chatdata/chatData")),
      ...(await import("../../engine/chatApi")),
      ...(await import("./chatActions")),
      ...(await import("./chatCommands")),
      ...(await import("./directChats")),
      ...(await import("./groupActions")),
    }),
  });
  await phone.signIn();
  // The getter is kept, not its result: each `chats()` reads the state of that moment, while a
  // saved state would go stale after the next write.
  const chats = phone.useChatStore.getState;
  await chats().hydrate();
  await chats().ensureDirectConversation("chat", "boris");
  await chats().upsertGroupConversation({
    id: "group",
    title: "Дача",
    members: [{ userId: "boris", displayName: "Борис", role: "member" }],
  });
  // Loads the conversation first, so an empty list means that it holds no messages, not that they
  // were not read yet.
  async function lines(conversationId: string) {
    await chats().hydrateConversation(conversationId);
    return chats().messages[conversationId]?.map(({ body }) => body);
  }
  return { ...phone, chats, lines, alerts: phone.testPlatform.alerts };
}

describe("the settings of a chat", () => {
  it.each([-1, 1])("mute it for an hour also on a phone whose clock is off by %i h", async (hoursOff) => {
    const { server, chats, setChatMute } = await setUp();
    // With the phone 1 h ahead, the server's time is the phone's minus 1 h. The request must then
    // name an end 60 minutes after the server's time, and the store one 60 minutes after the
    // phone's.
    const serverTime = Date.now() - hoursOff * 3_600_000;
    const asked: number[] = [];
    server.on(
      "chat.updateNotifySettings",
      ok({}, { date: new Date(serverTime).toUTCString() }),
      ({ data }) => {
        asked.push(Date.parse((data as { muteUntil: string }).muteUntil));
        return ok(data);
      },
    );
    // This call is made for its answer, whose `date` header shows the server's time before the
    // hour is worked out.
    await setChatMute("chat", null);
    await setChatMute("chat", "hour");
    // Rounded to minutes, since the header carries whole seconds and the test itself takes time. A
    // missing end counts as 0 and so cannot pass for 60.
    const minutesFrom = (start: number, end = 0) => Math.round((end - start) / 60_000);
    expect(minutesFrom(serverTime, asked[0])).toBe(60);
    expect(minutesFrom(Date.now(), chats().conversations.chat?.muteUntil)).toBe(60);
  });

  it("are stored as the server answered them, not as they were asked for", async () => {
    const { server, chats, setChatMute, setChatPinned } = await setUp();
    const [granted, past] = ["2090-01-01T00:00:00Z", "2020-01-01T00:00:00Z"];
    // The answers are used up in order, one for each call. The first mute ends in 2090 though 2100
    // was asked for; the second is already over, so it is stored as no mute.
    server.on("chat.updateNotifySettings", ok({ muteUntil: granted }), ok({ muteUntil: past }), ok({}));
    server.on("chat.toggleConversationPin", ok({ pinnedAt: past }), ok({}));

    await Promise.all([setChatMute("chat", "forever"), setChatPinned("chat", true)]);
    // A pin keeps its past time, because that is when it was made; a past end of a mute means that
    // there is none.
    expect(chats().conversations.chat).toMatchObject({
      muteUntil: Date.parse(granted),
      pinnedAt: Date.parse(past),
    });

    await Promise.all([setChatMute("chat", "forever"), setChatPinned("chat", false)]);
    expect(chats().conversations.chat?.muteUntil).toBeUndefined();
    expect(chats().conversations.chat?.pinnedAt).toBeUndefined();

    await setChatMute("chat", null);
    const forever = { muteUntil: "2100-01-01T00:00:00.000Z" };
    // The requests still carry what was asked for, whatever the answers granted.
    expect(server.calls("chat.updateNotifySettings").map(({ data }) => data)).toMatchObject([
      forever,
      forever,
      { muteUntil: null },
    ]);
  });

  // The alert is checked together with the store: a refused change must leave no trace in the
  // chat.
  it("stay as they were when the server refuses, and the user is told", async () => {
    const { server, chats, alerts, setChatStreakHidden } = await setUp();
    server.on("chat.toggleStreakHidden", refusal(400, "UNHEARD_OF"));
    await setChatStreakHidden("chat", true);
    expect(chats().conversations.chat?.streakHidden).toBeUndefined();
    expect(alerts.shown).toMatchObject([{ title: "Ошибка", message: "Не удалось изменить показ серии" }]);
  });
});

/** What the update log says of a chat goes through these writes too. */
type Log = ReturnType<Awaited<ReturnType<typeof setUp>>["chats"]>;

// Each row names the request, the data of its answer, the user's change, and two updates that come
// from the log before that answer. In the mute, pin and title rows the second update brings back
// the starting value, such as "Дача", so comparing the value before and after would not show that
// anything had happened meanwhile.
it.each<
  [
    PostName,
    object,
    (phone: Awaited<ReturnType<typeof setUp>>) => Promise<void>,
    ((log: Log) => Promise<void>)[],
  ]
>([
  [
    "chat.updateStreakStyle",
    {},
    ({ chatActions }) => chatActions.setStreakStyle("group", "fire"),
    [(log) => log.setStreakStyle("group", "fire"), (log) => log.setStreakStyle("group", "ice")],
  ],
  [
    "chat.updateNotifySettings",
    { muteUntil: "2090-01-01T00:00:00Z" },
    ({ chatActions }) => chatActions.setMute("group", "forever"),
    [(log) => log.setMuteUntil("group", 5), (log) => log.setMuteUntil("group")],
  ],
  [
    "chat.toggleConversationPin",
    { pinnedAt: "2020-01-01T00:00:00Z" },
    ({ chatActions }) => chatActions.setPinned("group", true),
    [(log) => log.setPinnedAt("group", 5), (log) => log.setPinnedAt("group")],
  ],
  [
    "chat.updateTitle",
    {},
    ({ groupActions }) => groupActions.rename("group", "Поход"),
    [(log) => log.setTitle("group", "Поход"), (log) => log.setTitle("group", "Дача")],
  ],
  [
    "chat.updateAvatar",
    {},
    ({ groupActions }) => groupActions.setAvatar("group", "mine"),
    [(log) => log.applyAvatar("group", "mine"), (log) => log.applyAvatar("group", "newer")],
  ],
])(
  "a late answer to %s does not take back what has been changed since",
  async (method, data, change, news) => {
    const phone = await setUp();
    const answer = later<ReturnType<typeof ok>>();
    phone.server.on(method, answer.promise);
    // Not awaited here, since the answer is still held back and waiting for it would never end.
    // The updates are applied while the request is open.
    const changed = change(phone);
    for (const update of news) await update(phone.chats());
    // Taken before the answer is released, so whatever the answer changes afterwards shows up as a
    // difference.
    const newest = phone.chats().conversations.group;

    answer.resolve(ok(data));
    await changed;
    expect(phone.chats().conversations.group).toEqual(newest);
  },
);

describe("deleting a chat", () => {
  // The limit matters for the direct chat alone: the group offers one button, and sends `revoke:
  // true`, even where deleting for both is not allowed.
  it.each([
    ["chat", false, ["Удалить у меня"], false],
    ["chat", true, ["Удалить у меня", "Удалить у обоих"], true],
    ["group", false, ["Удалить"], true],
  ])("%s, allowed for both: %s, offers %j", async (id, chatDeleteForBoth, buttons, revoke) => {
    const { server, chats, alerts, useLimitsStore, confirmDeleteChat } = await setUp();
    useLimitsStore.setState({ limits: { chatDeleteForBoth } });
    // The callback resolves the promise, so the test goes on once the deletion is complete.
    const deleted = new Promise<void>((resolve) => confirmDeleteChat(id, resolve));
    expect(alerts.shown[0]?.buttons.map(({ text }) => text)).toEqual(["Отмена", ...buttons]);

    // The last button is the one that reaches furthest, which is why the second row expects
    // `revoke: true` and the first does not.
    alerts.press(buttons.at(-1) ?? "");
    await deleted;

    expect(server.calls("chat.deleteConversation")).toMatchObject([{ data: { conversationId: id, revoke } }]);
    expect(chats().conversations[id]).toBeUndefined();
  });

  it("spares the message that comes while the server is asked, but nothing that was being sent", async () => {
    const { server, chats, lines, chatWriter, chatActions } = await setUp();
    const answer = later<ReturnType<typeof ok>>();
    server.on("chat.deleteConversation", answer.promise);
    const address = { conversationId: "chat", senderId: "anna" };
    await chats().appendOutgoing({ ...address, msgId: "mine", body: "mine", sentAt: Date.now() });
    // The outgoing message has to be written before the time of the last message is read below.
    await chatWriter.idle();
    const seen = chats().conversations.chat?.lastMessageAt ?? 0;

    // The deletion is started but its answer is held back, which leaves room for Boris's message
    // to arrive in between.
    const deleted = chatActions.deleteChat("chat", "forMe");
    const message = { msgId: "m", serverId: "s", conversationType: "direct", body: "wait!" } as const;
    // One millisecond after the last message that the chat held when the deletion began, so it
    // falls just outside what is deleted. "mine" lies within and goes, although it was not yet
    // sent.
    await chatWriter.appendIncoming([{ ...address, senderId: "boris", ...message, sentAt: seen + 1 }]);
    answer.resolve(ok());
    await deleted;

    expect(await lines("chat")).toEqual(["wait!"]);
    expect(chats().conversations.chat).toMatchObject({ lastMessagePreview: "wait!", unreadCount: 1 });
  });

  it("keeps it when the server refuses", async () => {
    const { server, chats, alerts, confirmDeleteChat } = await setUp();
    server.on("chat.deleteConversation", refusal(400, "UNHEARD_OF"));
    const onDeleted = vi.fn();
    confirmDeleteChat("chat", onDeleted);
    alerts.press("Удалить у меня");

    // A refused deletion does not call `onDeleted`, so the test has to wait for the alert instead.
    await vi.waitFor(() => expect(alerts.shown).toMatchObject([{ message: "Не удалось удалить чат" }]));
    expect(chats().conversations.chat).toBeDefined();
    expect(onDeleted).not.toHaveBeenCalled();
  });
});

it("restores a streak after the payment", async () => {
  const { server, chats, lines, chatActions } = await setUp();
  const streak = { style: "fire", length: 7, best: 7 };
  const restored = ok({ type: "streakRestored", streak });
  // Scripted for four calls: the first asks for payment, two report success, and the last has a
  // type that the app does not know.
  server.on(
    "chat.restoreStreak",
    ok({ type: "streakRestorePaymentRequired" }),
    restored,
    restored,
    ok({ type: "new" }),
  );
  const restore = () => chatActions.restoreStreak("chat", "random");

  expect(await restore()).toEqual({ kind: "paymentRequired" });
  // Asking again with the same id after a success is a success too.
  expect([await restore(), await restore()]).toEqual([{ kind: "restored" }, { kind: "restored" }]);
  expect(chats().conversations.chat?.streak).toEqual(streak);
  // The update log writes the line.
  expect(await lines("chat")).toEqual([]);
  // An unknown type rejects instead of passing for either known outcome.
  await expect(restore()).rejects.toMatchObject({ name: "UpdateRequiredError" });
});

it("opens a direct chat as a draft until it has been created, which happens once", async () => {
  const { server, openDirectChat, resolveDirectConversation } = await setUp();
  server.on("chat.resolveDirect", ok({ conversationId: "new" }));
  const navigation = { navigate: vi.fn() };

  // Vera has no conversation yet, so the thread opens at once under a draft id, and `startSearch`
  // is not handed on.
  openDirectChat(navigation, "vera", "Вера", { startSearch: true });
  // The second call finds the id that the first one got, so the server is asked once.
  expect([await resolveDirectConversation("vera"), await resolveDirectConversation("vera")]).toEqual([
    "new",
    "new",
  ]);
  // The same call now leads to the real conversation, this time with `startSearch`.
  openDirectChat(navigation, "vera", "Вера", { startSearch: true });

  expect(server.calls("chat.resolveDirect")).toHaveLength(1);
  expect(navigation.navigate.mock.calls).toEqual([
    ["ChatThread", { conversationId: "draft:vera", title: "Вера" }],
    ["ChatThread", { conversationId: "new", title: "Вера", startSearch: true }],
  ]);
});

describe("changing a group while its session cannot be reset and it cannot be read", () => {
  async function setUpGroup() {
    const phone = await setUp();
    // Fails on the first call and succeeds from the second on.
    const hydrate = vi.fn(async () => {}).mockRejectedValueOnce(new Error("offline"));
    const groups = createGroupActions({
      api: phone.chatApi,
      memory: phone.chats,
      // Rejects each time, so a test that passes shows what an action does without a new session.
      resetGroupSession: () => Promise.reject(new Error("no reset")),
      hydrate,
      me: () => ({ userId: "anna", name: "Анна" }),
    });
    return { ...phone, groups, hydrate, members: () => phone.chats().conversations.group?.members };
  }

  // The first reading fails and the second succeeds, hence two calls, while the group is created
  // by a single request. The title is sent without the spaces around it.
  it("creates it once, and asks for it until it can be opened", async () => {
    const { server, groups, hydrate } = await setUpGroup();
    server.on("chat.createGroup", ok({ conversationId: "new" }));
    expect(await groups.create("random", "  Поход ", ["boris"])).toBe("new");
    expect(server.calls("chat.createGroup")).toMatchObject([{ data: { title: "Поход" } }]);
    expect(hydrate).toHaveBeenCalledTimes(2);
  });

  it("adds several members with one call, and leaves their lines to the update log", async () => {
    const { server, groups, members, lines } = await setUpGroup();
    // An empty list sends no request; the count of one below belongs to the next call.
    await groups.addMembers("group", []);
    await groups.addMembers("group", [VERA, { userId: "gleb", name: "Глеб" }]);
    expect(server.calls("chat.addParticipants")).toHaveLength(1);
    expect(await lines("group")).toEqual([]);

    await groups.setMemberRole("group", VERA, "admin");
    // Boris comes first, then Vera and Gleb in the order they were added; the change of role
    // touches Vera alone.
    expect(members()?.map(({ role }) => role)).toEqual(["member", "admin", "member"]);
  });

  it("removes a member, but does not keep quiet about the key that they still have", async () => {
    const { groups, members } = await setUpGroup();
    // Both must hold: the failed reset reaches the caller, and the member is gone from the list
    // all the same.
    await expect(groups.removeMember("group", BORIS)).rejects.toThrow("no reset");
    expect(members()).toEqual([]);
  });

  it.each(["leaving", "deleting"])("takes being out of it already for success in %s", async (how) => {
    const { server, groups, chatActions, chats } = await setUpGroup();
    // Both requests get this refusal, though each run sends just the one that fits `how`. Being no
    // participant is the state that was wanted, so the group is removed locally.
    const refusal = { status: 400, data: { error: "CHAT_NOT_PARTICIPANT" } };
    server.on("chat.deleteParticipants", refusal);
    server.on("chat.deleteConversation", refusal);
    await (how === "leaving" ? groups.leave("group") : chatActions.deleteChat("group", "group"));
    expect(chats().conversations.group).toBeUndefined();
  });

  it("leaves it", async () => {
    const { server, groups, chats } = await setUpGroup();
    await groups.leave("group");
    // Leaving is sent as the removal of one participant, the user that `me` names.
    expect(server.calls("chat.deleteParticipants")).toMatchObject([
      { data: { userIds: [{ userId: "anna" }] } },
    ]);
    expect(chats().conversations.group).toBeUndefined();
  });
});
