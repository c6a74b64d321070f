/*
 * Covers both directions of the typing signals under a fake clock that starts at 0. The first half
 * binds a channel that writes down the time and action of each signal, so the throttle and the
 * repeat timer can be checked to the millisecond. The second half feeds events to the store and
 * reads the pill text that its activity gives.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { useChatStore } from "../../chatdata/chatData";
import type { ConversationMeta } from "../../chatdata/model/conversation";
import type { TypingAction } from "../../wire/hub";
import type { ChatChannel } from "../hub/chatChannel";
import { setSignalChannel } from "../realtime/outgoingSignals";
import { pillText } from "./typingRules";
import { typingSender } from "./typingSender";
import { useTypingStore } from "./typingStore";

beforeEach(() => void vi.useFakeTimers({ now: 0 }));
afterEach(() => void vi.useRealTimers());

describe("telling the peer", () => {
  function openChat(type: ConversationMeta["type"]) {
    // typingSender remembers the last signal of each conversation for the life of the module, so a
    // fresh id keeps one test from throttling the next.
    const id = crypto.randomUUID();
    const sent: string[] = [];
    const channel: Pick<ChatChannel, "setTyping"> = {
      setTyping: async (_, action) => void sent.push(`${Date.now()} ${action}`),
    };
    setSignalChannel(channel as ChatChannel);
    const conversation = { id, type, lastMessageAt: 0, lastMessagePreview: "", unreadCount: 0 };
    useChatStore.setState({ conversations: { [id]: conversation } });
    return { id, sent };
  }

  it("repeats an action every four seconds at most, and cancels only what was said", () => {
    const { id, sent } = openChat("direct");
    typingSender.cancel(id);
    // Calls come at 0, 1000, 2000, 3000 and 4000 ms; the first and last pass the throttle. The
    // clock then stands at 5000, where a different action goes out at once.
    for (let second = 0; second < 5; second++) {
      typingSender.noteActivity(id, "typing");
      vi.advanceTimersByTime(1000);
    }
    typingSender.noteActivity(id, "uploadPhoto");
    typingSender.cancel(id);
    typingSender.cancel(id);
    expect(sent).toEqual(["0 typing", "4000 typing", "5000 uploadPhoto", "5000 cancel"]);
  });

  it("keeps a recording alive until it ends, even by a timer that fires early", () => {
    const { id, sent } = openChat("direct");
    const end = typingSender.beginSustained(id, "recordVoice");
    // Sets the clock back 1 ms without moving the timers, so the first tick reads 3999. The usual
    // check would find 3999 - 0 below 4000 and skip that signal.
    vi.setSystemTime(-1);
    vi.advanceTimersByTime(10_000);
    end();
    vi.advanceTimersByTime(10_000);
    expect(sent).toEqual(["0 recordVoice", "3999 recordVoice", "7999 recordVoice", "9999 cancel"]);
  });

  it("says nothing in a group or a chat that does not exist yet", () => {
    const { id, sent } = openChat("group");
    typingSender.noteActivity(id, "typing");
    typingSender.noteActivity("draft", "typing");
    expect(sent).toEqual([]);
  });
});

describe("the pill", () => {
  const typing = useTypingStore.getState;
  const pill = () => pillText({ pendingDecryption: 0, activity: typing().activity });
  const hear = (action: string, userId = "anna", conversationId = "chat") =>
    typing().receive({ type: "userTyping", conversationId, userId, action: action as TypingAction }, "me");

  // Watching a chat also clears the activity and its expiry timer left by the test before.
  beforeEach(() => typing().setWatched("chat"));

  it("lasts six seconds from the latest news", () => {
    hear("typing");
    vi.advanceTimersByTime(3000);
    // The newer action restarts the six seconds: heard at 3000, it lasts until 9000 rather than
    // 6000.
    hear("recordVoice");
    vi.advanceTimersByTime(5999);
    expect(pill()).toBe("записывает голосовое");
    vi.advanceTimersByTime(1);
    expect(pill()).toBeNull();
  });

  it.each([
    ["a cancel", () => hear("cancel"), null],
    ["the peer's message", () => typing().clearFrom("chat", "anna"), null],
    ["leaving the chat", () => typing().setWatched("other"), null],
    ["the peer's message elsewhere", () => typing().clearFrom("other", "anna"), "отправляет фото"],
    ["the user's other device", () => hear("typing", "me"), "отправляет фото"],
    ["another chat", () => hear("cancel", "anna", "other"), "отправляет фото"],
    ["an action of a newer build", () => hear("chooseSticker"), "печатает"],
  ])("follows %s", (_, happen, text) => {
    hear("uploadPhoto");
    happen();
    expect(pill()).toBe(text);
  });

  it("puts messages that wait for decryption first", () => {
    expect(pillText({ pendingDecryption: 3, activity: { action: "typing" } })).toBe("Получение сообщений: 3");
  });
});
