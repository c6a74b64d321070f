/*
 * Checks what the composer's draft holds after texts, edits, stickers and contact cards have been
 * sent or have failed. Each test fills a real draft store, starts a send and compares the draft,
 * the alerts shown and sometimes the engine calls. Engine functions are spied on, so a test can
 * replace one of them to hold a step open or make it fail. Many tests rely on the unreplaced
 * engine refusing, which is the case where the message has no row and its text must come back.
 */
import { beforeEach, describe, expect, it, vi } from "vitest";
import { aMessage } from "../../../tests/support/messages";
import { later } from "../../../tests/support/scriptedPhone";
import { useChatStore } from "../../chatdata/chatData";
import { draftMeta } from "../../chatdata/conversations/draftConversation";
import { sendEditMessage, storeTextMessage } from "../../engine/chatEngine";
import { ChatDeletedError } from "../../engine/protocol/refusals";
import { testPlatform } from "../../platform/testing";
import { createDraftStore, type Draft } from "./draftStore";
import type { Outbox } from "./outbox";
import { sendContactCard, sendSticker } from "./sendCards";
import { sendComposerText } from "./sendText";

// Unless a test says otherwise the engine is the real one, which is not running and so appends nothing.
vi.mock("../../engine/chatEngine", { spy: true });

const question = aMessage("question", { body: "When?" });
const another = aMessage("another");
/**
 * An alert may have a title alone, so the title stands in for a missing message.
 */
const alerts = () => testPlatform.alerts.shown.map(({ title, message }) => message ?? title);

/**
 * Leaves the send running and returns it as `done`, so a test can change the draft before the
 * failure arrives.
 */
function send(prepared: Partial<Draft> & { text: string }, conversationId = "chat") {
  const draft = createDraftStore();
  draft.setState(prepared);
  const outbox = { draft, meta: draftMeta(conversationId, "anna") };
  return { draft, outbox, done: sendComposerText(outbox, prepared.text) };
}

// Replaced engine functions must go back to the real ones, as the tests that expect a refusal set
// up nothing themselves.
beforeEach(() => {
  testPlatform.reset();
  vi.resetAllMocks();
});

describe("sending the composer's text", () => {
  it("sends it as a reply, and is free for the next one as soon as it is stored", async () => {
    // `stored` stands for the write and `sent` for the delivery. `sent` is never resolved, so the
    // test can finish only if a send does not wait for delivery.
    const [stored, sent] = [later<() => Promise<void>>(), later<void>()];
    // Only the first write is held open; a second would succeed at once, so nothing but the
    // draft's queue can keep it back.
    vi.mocked(storeTextMessage)
      .mockReturnValueOnce(stored.promise)
      .mockResolvedValue(() => sent.promise);
    const { draft, outbox, done } = send({ text: " noon ", replyTarget: question });
    const next = sendComposerText(outbox, "next");
    // Lets promise callbacks that are already waiting run, so the check below sees the queue after
    // it has started.
    await Promise.resolve();
    expect(draft.getState().sending).toBe(true);
    expect(storeTextMessage).toHaveBeenCalledOnce();

    stored.resolve(() => sent.promise);
    await Promise.all([done, next]);
    expect(draft.getState()).toMatchObject({ text: "", replyTarget: undefined, sending: false });
    // `question` is not in the chat store, so the excerpt comes from the message itself. The
    // second text has no reply, because the first send cleared the target before `next` began.
    const replyTo = { senderId: "anna", msgId: "question", excerpt: "When?" };
    expect(vi.mocked(storeTextMessage).mock.calls).toEqual([
      ["chat", "anna", { body: "noon" }, replyTo],
      ["chat", "anna", { body: "next" }, undefined],
    ]);
  });

  // "no" is still under way when "fine" starts, so the later `trackSend` waits for both and the
  // earlier one leaves the draft alone. Going from last to first, "fine" is put back and then "no"
  // above it, which gives "no\nfine".
  it("gives back several that failed in the order in which they were written", async () => {
    const { draft, outbox } = send({ text: "no" });
    await sendComposerText(outbox, "fine");
    expect(draft.getState().text).toBe("no\nfine");
  });

  it("keeps a text that is too long, and says by how much", async () => {
    // One character over the limit of 4096. The send stops before the edit is ended, so both the
    // text and its target stay.
    const text = "x".repeat(4097);
    const { draft, done } = send({ text, editTarget: question });
    await done;
    expect(draft.getState()).toMatchObject({ text, editTarget: question });
    expect(alerts()).toEqual([expect.stringContaining("4097 из 4096")]);
  });

  // Each row has its name, what changes in the draft during the send, and the outcome. The failed
  // "noon" goes above newer text, joined by a line break. A newer reply keeps its place and the
  // old target is dropped. During an edit "noon" goes to `textBeforeEdit`, since in `text` it
  // would be saved into the edited message.
  it.each([
    ["as it was", {}, { text: "noon", replyTarget: question }],
    ["before what was typed meanwhile", { text: "or one" }, { text: "noon\nor one", replyTarget: question }],
    ["without displacing a new reply", { replyTarget: another }, { text: "noon", replyTarget: another }],
    ["after an edit", { editTarget: another }, { editTarget: another, text: "", textBeforeEdit: "noon" }],
  ])("gives back a message that got no row, %s", async (_, meanwhile, expected) => {
    const { draft, done } = send({ text: "noon", replyTarget: question });
    // The draft is emptied before the first wait, so what is set next counts as typed meanwhile.
    expect(draft.getState().text).toBe("");
    draft.setState(meanwhile);
    await done;
    expect(draft.getState()).toMatchObject({ ...expected, sending: false });
    expect(alerts()).toEqual(["Не удалось выполнить действие"]);
  });

  it.each([
    ["leaves a failure to the message's row", new Error("чат не запущен"), ""],
    ["gives back what has gone with its chat", new ChatDeletedError(), "noon"],
  ])("%s", async (_, error, expected) => {
    // Storing succeeds and the delivery after it fails, so the error reaches the draft through
    // `giveBack` and not through `trackSend`.
    vi.mocked(storeTextMessage).mockResolvedValue(() => Promise.reject(error));
    const { draft, done } = send({ text: "noon" });
    await done;
    // `done` does not cover the delivery, so its failure needs a further turn of the event loop to
    // be handled.
    await new Promise(setImmediate);
    expect(draft.getState().text).toBe(expected);
    expect(alerts()).toEqual([]);
  });

  // The sticker takes the reply target out of the draft and gives it back, while the contact card
  // never touches it; both must end with the same message and one alert.
  it.each<[string, (outbox: Outbox) => Promise<void>]>([
    ["sticker", (outbox) => sendSticker(outbox, { pack: "cats", id: "one" })],
    ["contact", (outbox) => sendContactCard(outbox, { displayName: "Boris", phones: ["1"] })],
  ])("says so when a %s got no row, and keeps what it answered", async (_, sendCard) => {
    const draft = createDraftStore();
    draft.setState({ replyTarget: question });
    await sendCard({ draft, meta: draftMeta("chat", "anna") });
    expect(draft.getState().replyTarget).toBe(question);
    expect(alerts()).toEqual(["Не удалось выполнить действие"]);
  });

  // Each row ends the edit in another way. In the last, the second edit must remember "a caption"
  // and not "When?", the text of the edit it replaces.
  it.each<[string, (outbox: Outbox) => unknown]>([
    ["sent", (outbox) => sendComposerText(outbox, "When exactly?")],
    ["given up", ({ draft }) => draft.getState().endEdit()],
    ["left for a reply", ({ draft }) => draft.getState().startReply(another)],
    [
      "left for another edit, and that one given up",
      ({ draft }) => {
        draft.getState().startEdit(another);
        draft.getState().endEdit();
      },
    ],
  ])("gives back what an edit has interrupted when it is %s", async (_, end) => {
    vi.mocked(sendEditMessage).mockResolvedValue();
    const draft = createDraftStore();
    draft.setState({ text: "a caption" });
    draft.getState().startEdit(question);
    expect(draft.getState().text).toBe("When?");
    await end({ draft, meta: draftMeta("chat", "anna") });
    expect(draft.getState()).toMatchObject({ text: "a caption", editTarget: undefined });
  });

  // The edit has already been ended when the failure comes, so the returned target has to open it
  // again with the new text.
  it("goes back into a failed edit", async () => {
    vi.mocked(sendEditMessage).mockRejectedValue(new Error("offline"));
    const { draft, done } = send({ text: "Where?", editTarget: question });
    await done;
    expect(draft.getState()).toMatchObject({ text: "Where?", editTarget: question });
    expect(alerts()).toEqual(["Не удалось выполнить действие"]);
  });

  it("gives back the new text of a message that was deleted meanwhile", async () => {
    // Only the copy in the store is marked as deleted, so the test passes only if the send looks
    // up the current version.
    const deleted = { ...question, deleted: true };
    useChatStore.setState({ messages: { [question.conversationId]: [deleted] } });
    const { draft, done } = send({ text: "Where?", editTarget: question });
    await done;
    // Emptied before the assertions, so that it happens even if one of them throws.
    useChatStore.setState({ messages: {} });
    expect(sendEditMessage).not.toHaveBeenCalled();
    expect(draft.getState()).toMatchObject({ text: "Where?", editTarget: undefined });
    expect(alerts()).toEqual(["Сообщение не найдено"]);
  });
});
