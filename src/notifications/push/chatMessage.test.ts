/*
 * Sends chat pushes to a simulated phone and checks which notifications are left on show. Each
 * test gets a fresh phone, and stubs decide what the engine makes of a push and whether the
 * history still holds the message. The cases go from single texts to messages that the hub brings
 * too, and then to photos whose picture comes late. The photo tests run on fake timers, so the
 * order of pushes, downloads and timeouts is exact.
 */
import { beforeEach, describe, expect, it, vi } from "vitest";
import { HOUR_MS, inSeconds, type PushPhone, pushPhone } from "../../../tests/support/pushPhone";
import type { ChatMessage } from "../../chatdata/model/message";
import type { MediaKind } from "../../content/envelope/payloads";
import type { IncomingResult } from "../../engine/chatEngine";

let phone: PushPhone;

const CHAT = { conversationId: "chat", conversationType: "direct" } as const;
/**
 * `messageId` is the server's id, which the hub cases use as well. The `msgId` in an engine result
 * is a different id, by which a photo is found in the chat store.
 */
const PUSH = {
  type: "chat_message",
  messageId: "7",
  conversationId: "chat",
  senderId: "boris",
  senderName: "Boris",
  envelopeKind: "olm_message",
  encryptedPayload: "secret",
};
const HELLO: IncomingResult = { ...CHAT, kind: "text", body: "Hello" };
const REACTION: IncomingResult = { ...CHAT, kind: "reaction", emoji: "👍", targetPreview: "Hi" };
const PHOTO: IncomingResult = { ...CHAT, kind: "media", mediaKind: "photo", senderId: "boris", msgId: "a" };

const engineAnswers = (result: IncomingResult) =>
  vi.spyOn(phone.engine, "ingestFromPush").mockResolvedValue(result);
const historyHolds = (message: { deleted?: boolean } | null) =>
  vi.spyOn(phone.history, "getMessageByServerId").mockResolvedValue(message as never);
/**
 * A conversation has one notification, so this is the one that was shown last, or undefined once
 * it is gone.
 */
const shown = () => phone.shown.get("chat-chat");

beforeEach(async () => {
  phone = await pushPhone();
  // An empty object is a message that is stored and not deleted. Null is one that the history no
  // longer holds.
  historyHolds({});
});

// The number tells how often the engine is asked, and the last value is the body on show. A silent
// message is still taken in, while one without ciphertext leaves nothing to decrypt and gets the
// general text.
it.each<[string, object, IncomingResult, number, string | undefined]>([
  ["shows the decrypted text", {}, HELLO, 1, "Hello"],
  ["stores a silent message and shows nothing", { silent: "1" }, HELLO, 1, undefined],
  ["still tells of a message that cannot be read", {}, { kind: "undecryptable" }, 1, "New message"],
  [
    "still tells of a message that came without its ciphertext",
    { encryptedPayload: "" },
    HELLO,
    0,
    "New message",
  ],
])("%s", async (_, changes, result, ingested, body) => {
  const ingest = engineAnswers(result);
  await phone.push({ ...PUSH, ...changes });
  expect([ingest.mock.calls.length, shown()?.body]).toEqual([ingested, body]);
});

// Ten digits are read as seconds and thirteen as milliseconds, so the first two rows fall in the
// same second. An empty or absurdly large time gives way to the current one, which the test sets
// to the start of 2030.
it.each([
  ["1700000000", "2023-11-14T22:13:20.000Z"],
  ["1700000000123", "2023-11-14T22:13:20.123Z"],
  ["", "2030-01-01T00:00:00.000Z"],
  ["1e30", "2030-01-01T00:00:00.000Z"],
])("reads the time %j as %s", async (createdAt, iso) => {
  const ingest = engineAnswers(HELLO);
  vi.setSystemTime("2030-01-01T00:00:00.000Z");
  await phone.push({ ...PUSH, createdAt });
  expect(ingest).toHaveBeenCalledWith(expect.objectContaining({ id: "7", createdAt: iso }));
});

it.each<[string, IncomingResult, number, boolean]>([
  ["sounds for a text of this minute", HELLO, 50, false],
  ["sounds for an older text only if its chat has no notification yet", HELLO, 70, true],
  ["does the same for older photos", PHOTO, 70, true],
  ["does the same for what cannot be read", { kind: "undecryptable" }, 70, true],
])("%s", async (_, result, secondsAgo, onlyAlertOnce) => {
  engineAnswers(result);
  phone.runAnHourAhead();
  // The phone's clock is an hour ahead, so a message sent 50 s ago looks 3650 s old to it. It must
  // still sound, which holds only if the age is not taken from the raw clock. At 70 s the message
  // counts as older.
  await phone.push({ ...PUSH, createdAt: inSeconds(-HOUR_MS / 1000 - secondsAgo) });
  expect(shown()?.android.onlyAlertOnce).toBe(onlyAlertOnce);
});

describe("a message that the hub brings too", () => {
  // The steps are functions, so that each case below can list them in its own order. A push
  // carries the state that the app is in at that moment, which `leave` and `comeBack` change.
  const { push, hub, thousandOf, leave, comeBack } = {
    push: () => phone.push(PUSH, phone.AppState.currentState === "active" ? "active" : "background"),
    hub: async () => phone.noteBroughtByHub("7", await phone.engine.ingestFromPush({} as never)),
    // These ids belong to no push here. Edits are not kept at all, but reactions are: with them
    // 1001 messages wait, well under the limit of 5000, so the first one must still be there for
    // its push.
    thousandOf: (result: IncomingResult) => async () => {
      for (let n = 0; n < 1000; n++) phone.noteBroughtByHub(`other ${n}`, result);
    },
    leave: async () => phone.testPlatform.appState.set("background"),
    comeBack: async () => phone.testPlatform.appState.set("active"),
  };

  // The last case, step by step: the hub's text is kept because the user is away, the push that
  // comes after the return deletes it, and so leaving again finds nothing to announce. When only
  // the push came on screen, it waits for the hub, and leaving announces it.
  it.each([
    ["once, when its push comes second", [leave, hub, push], 1],
    ["once, when its push comes first", [leave, push, hub], 1],
    ["once, when only its push had come before the user left", [push, leave, hub], 1],
    [
      "once, when a thousand edits come before its push",
      [leave, hub, thousandOf({ kind: "command" }), push],
      1,
    ],
    ["once, when a thousand reactions come before its push", [leave, hub, thousandOf(REACTION), push], 1],
    ["never, when it had come before the user left", [hub, leave, push], 0],
    ["never, when both had come on screen", [hub, push, leave], 0],
    ["never, when both had come on screen, the push first", [push, hub, leave], 0],
    ["never, when the user is back before its push", [leave, hub, comeBack, push, leave], 0],
  ])("is announced %s", async (_, steps, times) => {
    vi.useFakeTimers();
    // Calls are counted because a second notification would replace the first under the same id
    // and go unnoticed.
    const display = vi.spyOn(phone.Notifications, "display");
    // The engine takes in whichever copy is first.
    engineAnswers({ kind: "duplicate" }).mockResolvedValueOnce(HELLO);
    // Each case starts on screen, with the engine's single `HELLO` still to be given out.
    await comeBack();
    for (const step of steps) await step();
    await vi.advanceTimersByTimeAsync(100);
    expect(display).toHaveBeenCalledTimes(times);
  });
});

it.each([
  ["a text that its author has deleted", HELLO, { deleted: true }],
  ["a photo that its author has deleted", PHOTO, { deleted: true }],
  ["a text whose chat the user has deleted", HELLO, null],
])("keeps quiet about %s since the hub brought it", async (_, result, message) => {
  // The hub's result is kept as something to announce, and the history changes before the push
  // comes. It therefore has to be asked again at the push.
  phone.noteBroughtByHub("7", result);
  engineAnswers({ kind: "duplicate" });
  historyHolds(message);
  await phone.push(PUSH);
  expect(phone.shownIds()).toEqual([]);
});

it("keeps quiet about a chat that was opened while the message was still being decrypted", async () => {
  // The chat is opened inside the engine's answer, so a check made only when the push arrives
  // would miss it.
  vi.spyOn(phone.engine, "ingestFromPush").mockImplementation(async () => {
    phone.noteChatSeen("chat");
    return HELLO;
  });
  await phone.push(PUSH);
  expect(phone.shownIds()).toEqual([]);
});

it("opens a group under its title when pressed, and goes when the chat is looked at", async () => {
  engineAnswers({ ...HELLO, conversationType: "group", chatTitle: "Hikers" } as IncomingResult);
  await phone.push(PUSH);
  // The sender becomes the person of the quoted message, while the group's title travels in the
  // data and comes back as the target's title.
  expect(shown()?.android.style).toMatchObject({
    type: "messaging",
    messages: [{ text: "Hello", person: { name: "Boris" } }],
  });
  await phone.notifications.press("chat-chat");
  expect(phone.target()).toEqual({ kind: "chat", conversationId: "chat", title: "Hikers" });

  await phone.push(PUSH);
  phone.noteChatSeen("chat");
  expect(phone.shownIds()).toEqual([]);
});

describe("a photo", () => {
  // A map keeps the place of a key that is set again, so a finished download updates a photo
  // without making it the newest message.
  const stored = new Map<string, ChatMessage>();

  function store(msgId: string, mediaKind: MediaKind, mediaThumbPath?: string): void {
    const message = { kind: "media", senderId: "boris", msgId, media: { mediaKind }, mediaThumbPath };
    stored.set(msgId, message as ChatMessage);
    // Setting the state wakes whoever waits for the preview. A photo without `mediaThumbPath`
    // counts as still downloading.
    phone.useChatStore.setState({ messages: { chat: [...stored.values()] } });
  }

  async function receiveMedia(mediaKind: MediaKind, msgId: string): Promise<void> {
    // Stored before the push, because the wait for a preview takes a message that is not in the
    // store for a gone one and gives up.
    store(msgId, mediaKind);
    // Only the next question gets the media result. Later ones get `HELLO`, so a test can go on
    // with a plain text push.
    engineAnswers(HELLO).mockResolvedValueOnce({
      ...CHAT,
      kind: "media",
      mediaKind,
      senderId: "boris",
      msgId,
    });
    // Not awaited, since the push may be held until the picture comes, and only the test moves the
    // clock. Advancing by 0 ms lets the pending promises run.
    void phone.push(PUSH);
    await vi.advanceTimersByTimeAsync(0);
  }

  async function receive(...msgIds: string[]): Promise<void> {
    for (const msgId of msgIds) await receiveMedia("photo", msgId);
  }

  async function download(msgId: string, afterMs: number): Promise<void> {
    // Counted from the previous step, not from the push: downloads after 5000 and then 1000 ms
    // finish at 5 and 6 s.
    await vi.advanceTimersByTimeAsync(afterMs);
    store(msgId, "photo", `/${msgId}.jpg`);
    await vi.advanceTimersByTimeAsync(0);
  }

  const pictureOf = (msgId: string) => ({ type: "bigPicture", picture: `file:///${msgId}.jpg` });

  beforeEach(() => {
    stored.clear();
    vi.useFakeTimers();
  });

  // After 3.9 s the notification is still held back, so it appears once, complete. After 10 s it
  // has been shown bare and is drawn again, quietly, as the wait for a preview lasts up to 15 s.
  it.each([
    ["is shown once when its picture comes in time", 3900, [false]],
    ["gets a late picture without a second sound", 10_000, [false, true]],
  ])("%s", async (_, afterMs, silent) => {
    const display = vi.spyOn(phone.Notifications, "display");
    await receive("a");
    await download("a", afterMs);
    expect(shown()).toMatchObject({ body: "📷 Photo", android: { style: pictureOf("a") } });
    expect(display.mock.calls.map(([{ android }]) => android.onlyAlertOnce === true)).toEqual(silent);
  });

  it("sounds after an unread text, as a voice message does at once, and once for an album", async () => {
    const display = vi.spyOn(phone.Notifications, "display");
    // Gives the body of a notification that sounds and an empty string for one that may only
    // replace another quietly.
    const sounds = () => display.mock.calls.map(([{ body, android }]) => (android.onlyAlertOnce ? "" : body));
    engineAnswers(HELLO);
    await phone.push(PUSH);
    await receiveMedia("voice", "voice");
    expect(sounds()).toEqual(["Hello", "🎤 Voice message"]);

    await vi.advanceTimersByTimeAsync(10_000);
    // The steps add up to 9 s between the photos and the file. Of the three messages just one may
    // sound.
    await receive("first", "second");
    await download("second", 1000);
    await download("first", 1000);
    await vi.advanceTimersByTimeAsync(7000);
    await receiveMedia("file", "file");
    expect(sounds().slice(2)).toEqual(["📷 Photo", ""]);
  });

  it("is not held for older than the text before it, while the history is still asked about both", async () => {
    // The history takes 10 ms to answer, so the text and the voice message are both under way at
    // once. The one that came last must be left on show.
    vi.spyOn(phone.history, "getMessageByServerId").mockImplementation(
      () => new Promise((answer) => setTimeout(answer, 10, {})),
    );
    engineAnswers(HELLO);
    void phone.push(PUSH);
    await vi.advanceTimersByTimeAsync(0);
    await receiveMedia("voice", "voice");
    await vi.advanceTimersByTimeAsync(20);
    expect(shown()?.body).toBe("🎤 Voice message");
  });

  // Both photos have the same body, so only the count of displays tells them apart. At 5 s the
  // older picture must change nothing, and at 6 s the newer one is drawn in.
  it("never covers a newer photo with its late picture", async () => {
    await receive("older", "newer");
    await download("older", 5000);
    expect(shown()?.android.style).toBeUndefined();
    await download("newer", 1000);
    expect(shown()?.android.style).toEqual(pictureOf("newer"));
  });

  it.each([1000, 5000])("never covers a newer text, when its picture takes %i ms", async (afterMs) => {
    await receive("a");
    await phone.push(PUSH);
    await download("a", afterMs);
    expect(shown()?.body).toBe("Hello");
  });

  // The picture arrives only after the chat was opened, and must not bring back a notification
  // that is gone.
  it.each([2000, 5000])("does not show again when its chat is opened after %i ms", async (afterMs) => {
    await receive("a");
    await vi.advanceTimersByTimeAsync(afterMs);
    phone.noteChatSeen("chat");
    await download("a", 1000);
    expect(phone.shownIds()).toEqual([]);
  });

  it("is not shown when the user signs out before its picture has come", async () => {
    await receive("a");
    phone.endStay();
    await download("a", 1000);
    expect(phone.shownIds()).toEqual([]);
  });
});
