import { beforeEach, describe, expect, it, vi } from "vitest";
import { HOUR_MS, type PushPhone, pushPhone } from "../../../tests/support/pushPhone";
import { ok } from "../../../tests/support/scriptedPhone";
import type { ConversationMeta } from "../../chatdata/model/conversation";

let phone: PushPhone;

beforeEach(async () => {
  phone = await pushPhone();
});

const bodies = () => [...phone.shown.values()].map(({ id, body }) => `${id}: ${body}`);

it.each<[Record<string, string>, string, boolean, object | undefined]>([
  [
    { type: "contact_invite", contactId: "k", senderName: "Boris" },
    "contact-k-contact_invite: Boris wants to add you to contacts",
    true,
    undefined,
  ],
  [
    { type: "contact_accepted", contactId: "k" },
    "contact-k-contact_accepted: Your request was accepted",
    true,
    undefined,
  ],
  [
    { type: "service_message", messageId: "m" },
    "service-chat: New message from Zuna",
    false,
    { kind: "serviceChat" },
  ],
  [
    { type: "peer_compromised", userId: "boris" },
    "peer-compromised-boris: Messages sent during",
    false,
    undefined,
  ],
  [{ type: "primary_switch" }, "primary-switch: Someone is signing in", false, undefined],
  [{ type: "push_test" }, "push_test: Zuna wakes up", false, undefined],
])("shows %j", async (push, shown, isShownOnScreen, target) => {
  await phone.push(push, "active");
  expect(phone.shown.size).toBe(isShownOnScreen ? 1 : 0);
  await phone.push(push);
  expect(bodies()).toEqual([expect.stringContaining(shown)]);
  await phone.notifications.press(phone.shownIds().join());
  expect(phone.target()).toEqual(target);
});

it("tells of a notice until it is read", async () => {
  const { useServiceChatStore } = await import("../../chats/service/serviceChatStore");
  phone.server.on("service.readHistory", ok({}));
  await phone.push({ type: "service_message", messageId: "m" });
  await useServiceChatStore.getState().markRead(1);
  expect(phone.shownIds()).toEqual([]);
});

it("tells nobody of an account that has signed out", async () => {
  phone.endStay();
  await phone.push({ type: "contact_invite", contactId: "k", senderName: "Boris" });
  await phone.push({ type: "group_call_incoming", callId: "g", conversationId: "team", title: "Hikers" });
  expect(phone.shownIds()).toEqual([]);
  expect(phone.calls().incomingGroupCall).toBeNull();
});

it("notes the position of a push whose handler has failed", async () => {
  const noted = vi.spyOn(phone.updates, "notePushPts");
  vi.spyOn(phone.Notifications, "display").mockRejectedValue(new Error("no tray"));
  await phone.push({ type: "group_call_incoming", callId: "g", conversationId: "team", pts: "41" });
  expect(noted).toHaveBeenCalledWith("41");
});

it.each<[string, unknown, string[]]>([
  ["as a map", { data: { type: "push_test" } }, ["push_test"]],
  ["as text inside the message", { msg: { data: '{"type":"push_test"}' }, data: "{}" }, ["push_test"]],
  ["as broken text", { data: "{" }, []],
])("takes the other service's push %s", async (_, message, shown) => {
  await phone.handleHmsHeadlessMessage(message);
  expect(phone.shownIds()).toEqual(shown);
});

describe("a streak reminder", () => {
  const remind = (hoursLeft: string) =>
    phone.push({ type: "streak_reminder", conversationId: "team", hoursLeft });

  async function knowChat(changes: Partial<ConversationMeta>): Promise<void> {
    await phone.useChatStore.getState().hydrate();
    const team = { id: "team", type: "group", title: "Hikers", ...changes } as ConversationMeta;
    phone.useChatStore.setState({ conversations: { team } });
  }

  function switchStreaks(enabled: boolean): void {
    const { config } = phone.useAppConfigStore.getState();
    phone.useAppConfigStore.setState({ config: { ...config, streaks: { ...config.streaks, enabled } } });
  }

  beforeEach(() =>
    phone.useAppConfigStore
      .getState()
      .hydrate()
      .then(() => switchStreaks(true)),
  );

  it("rounds the hours up, and names the chat when it is known", async () => {
    await remind("0.2");
    expect(bodies()).toEqual(["streak-reminder-team: Your streak ends in 1 hour"]);
    await knowChat({});
    await remind("5.1");
    expect(bodies()).toEqual(["streak-reminder-team: Your streak with Hikers ends in 6 hours"]);
  });

  it.each<[string, () => unknown, string]>([
    ["without hours", () => undefined, "0"],
    ["in the open chat", () => phone.noteChatSeen("team"), "3"],
    ["while streaks are off", () => switchStreaks(false), "3"],
    ["for a hidden streak", () => knowChat({ streakHidden: true }), "3"],
  ])("is not shown %s", async (_, arrange, hoursLeft) => {
    await arrange();
    await remind(hoursLeft);
    expect(bodies()).toEqual([]);
  });
});

it("fails the push test a minute after its time, and passes it when the push still comes", async () => {
  vi.useFakeTimers({ toFake: ["Date"] });
  phone.runAnHourAhead();
  const sendAt = Date.now() + 10_000;
  phone.server.on("account.sendTestPush", ok({ sendAt: new Date(sendAt - HOUR_MS).toISOString() }));
  await phone.push({ type: "push_test" });
  expect(await phone.startPushTest()).toEqual({ kind: "waiting", sendAt });
  expect(await phone.readPushTestStatus(sendAt + 60_000)).toMatchObject({ kind: "waiting" });
  expect(await phone.readPushTestStatus(sendAt + 60_001)).toEqual({ kind: "failed" });
  await phone.push({ type: "push_test" });
  expect(await phone.readPushTestStatus(sendAt + 90_000)).toEqual({ kind: "ok" });
});
