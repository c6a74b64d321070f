/*
 * Checks the evidence that accompanies a report and the dialog that sends it. The evidence tests
 * call the builder directly with made-up messages. The dialog tests render the real dialog over
 * the real report actions, with the request, the block and the marking as mocks, so a press on a
 * button runs through the whole flow down to the arguments of those mocks. Buttons and texts are
 * found by their Russian wording.
 */
import { act, fireEvent, screen } from "@testing-library/react";
import { useState } from "react";
import { describe, expect, it, vi } from "vitest";
import { aMessage, asMedia } from "../../../tests/support/messages";
import { renderScreen } from "../../../tests/support/renderScreen";
import { later } from "../../../tests/support/scriptedPhone";
import type { ChatMessage } from "../../chatdata/model/message";
import { frankingBodyDigest } from "../../content/franking/canon";
import type { ReportPeerRequest } from "../../wire/reports";
import { buildReportEvidence, type ReportTarget, reportConfirmLines } from "./evidence";
import { ReportDialog } from "./ReportDialog";
import { createReportActions } from "./reportActions";

/**
 * Has neither `v` nor `bodyDigest`, as in an older record: nothing in it can be compared with a
 * text.
 */
const PROOF = { key: "key", commitment: "commitment", tag: "tag" };
/**
 * The digest is that of the body given here, so a proof made from another body does not match the
 * message that carries it.
 */
const proofOf = (body: string) => ({ v: 2, ...PROOF, bodyDigest: frankingBodyDigest(body) });
/**
 * One number gives both the id and the time: `at(26)` is "m26", sent at 26.
 */
const at = (sentAt: number, fields: Partial<ChatMessage> = {}) =>
  aMessage(`m${sentAt}`, { sentAt, ...fields });

describe("the evidence", () => {
  it("is the chosen message with the 19 reportable ones before it, own ones too, oldest first", () => {
    // Odd times are the user's own messages and even ones are Anna's; both belong in the evidence.
    const thread = Array.from({ length: 30 }, (_, time) => at(time, { senderId: time % 2 ? "me" : "anna" }));
    // A deleted and a queued message stand right before the chosen one. They take up no place
    // among the 19, so the evidence reaches further back instead.
    thread[25] = at(25, { deleted: true });
    thread[24] = at(24, { status: "queued" });
    const evidence = buildReportEvidence([thread[26]!], thread);
    // m5 to m23 are 19 messages, and m26 makes 20. The later m27 to m29 are left out.
    expect(evidence.map(({ msgId }) => msgId)).toEqual(
      [...thread.slice(5, 24), thread[26]!].map(({ msgId }) => msgId),
    );
    expect(evidence.filter(({ selected }) => selected)).toMatchObject([{ msgId: "m26" }]);
  });

  // Each row expects the length of the text, the media kind and whether the proof is kept. A text
  // of 5000 is cut to 4096, yet its versioned proof stays, since that holds the digest of the
  // whole text. An older proof stays only with an uncut text: 4096 passes, 4097 does not.
  it.each<[string, Partial<ChatMessage>, unknown[]]>([
    [
      "a cut text of a versioned record",
      { body: "x".repeat(5000), franking: proofOf("x".repeat(5000)) },
      [4096, null, true],
    ],
    ["a cut text of an older record", { body: "x".repeat(4097), franking: PROOF }, [4096, null, false]],
    ["a whole text of an older record", { body: "x".repeat(4096), franking: PROOF }, [4096, null, true]],
    [
      "an edited text with the proof of the former",
      { franking: proofOf("former") },
      [undefined, null, false],
    ],
    ["a sticker", { kind: "sticker" }, [undefined, "sticker", false]],
    ["a photo", asMedia("photo"), [undefined, "photo", false]],
    ["media of no known kind", { kind: "media" }, [undefined, "file", false]],
  ])("holds %s", (_, fields, expected) => {
    // The chosen message is evidence even when the thread is empty.
    const [item] = buildReportEvidence([at(1, fields)], []);
    expect([item?.text?.length, item?.mediaKind, item?.franking !== undefined]).toEqual(expected);
  });

  it("is announced with the files that the moderator can open", () => {
    const attached = (attachment: string) => ({ franking: { ...proofOf(""), attachment } });
    // Three messages, but only the first has an attachment that counts as a file; the sticker does
    // not, hence "(1)" below.
    const thread = [at(1, attached('["media",1]')), at(2, attached('["sticker",1]')), at(3)];
    expect(reportConfirmLines("message", buildReportEvidence(thread, []))).toEqual([
      expect.stringContaining("3 сообщения"),
      expect.stringContaining("(1)"),
      expect.stringContaining("ложные жалобы"),
    ]);
  });
});

describe("the dialog", () => {
  // Awaiting `act` lets the promises started by the click settle before the next look at the
  // screen. A missing button throws, so each press also checks that its button is there.
  const press = (name: string) => act(async () => void fireEvent.click(screen.getByRole("button", { name })));
  const shows = (text: string | RegExp) => screen.queryByText(text) !== null;
  // The earlier message in the thread makes the evidence larger than the choice, which shows
  // whether more than the chosen message gets marked.
  const about = (message: ChatMessage): ReportTarget => ({
    kind: "message",
    conversationId: "chat",
    message,
    thread: [at(0), message],
  });

  function open(first: ReportTarget, canReportHere = true) {
    // Each port succeeds unless a test makes it fail.
    const ports = {
      api: { reportPeer: vi.fn(async (_: ReportPeerRequest) => ({ reportId: "report" })) },
      block: vi.fn(async () => {}),
      markReported: vi.fn(async () => {}),
    };
    const actions = createReportActions({
      ...ports,
      canReportHere: () => canReportHere,
      newRandomId: () => crypto.randomUUID(),
      myUserId: () => "me",
      isBlocked: () => false,
      now: () => 7,
    });
    const notify = vi.fn();
    // Set while the component renders, so it can be called once `renderScreen` has returned.
    let show: (target: ReportTarget | null) => void;
    renderScreen(() => {
      const [target, setTarget] = useState<ReportTarget | null>(first);
      show = setTarget;
      return (
        <ReportDialog target={target} onClose={() => setTarget(null)} actions={actions} notify={notify} />
      );
    });
    return { ...ports, notify, show: (target: ReportTarget | null) => act(() => show(target)) };
  }

  // Each button appears only after the one before it has been pressed, so the order matters.
  async function submit() {
    for (const name of ["Спам", "Далее", "Отправить жалобу"]) await press(name);
  }

  it("survives a failed report and a failed block, and marks only the chosen message", async () => {
    const { api, block, markReported } = open(about(at(1)));
    // Only the first call fails; the next one falls back to the answer given in `open`.
    api.reportPeer.mockRejectedValueOnce(new Error());
    block.mockRejectedValueOnce(new Error());
    fireEvent.change(screen.getByRole("textbox"), { target: { value: "  rude " } });
    await submit();
    expect(shows("Не удалось отправить жалобу")).toBe(true);
    expect(markReported).not.toHaveBeenCalled();

    // The reason and the comment outlast the failure and the way back, so nothing is chosen or
    // typed again.
    for (const name of ["Назад", "Далее", "Отправить жалобу", "Заблокировать"]) await press(name);
    // Every call has a single argument, so the flattened calls are the requests in order.
    const [failed, sent] = api.reportPeer.mock.calls.flat();
    expect(sent).toMatchObject({ reason: "spam", comment: "rude" });
    expect(sent?.randomId).not.toBe(failed?.randomId);
    // The evidence also held m0, but only m1 is marked; 7 comes from the fixed clock.
    expect(markReported).toHaveBeenCalledExactlyOnceWith("chat", [{ senderId: "anna", msgId: "m1" }], 7);
    expect(shows("Ошибка")).toBe(true);

    // The failed block has left the offer in place, so the same button works again; success then
    // closes the dialog.
    await press("Заблокировать");
    expect(block).toHaveBeenLastCalledWith("anna");
    expect(shows(/^Заблокировать/)).toBe(false);
  });

  it("confirms a report that ends after it was closed, and leaves a newer dialog open", async () => {
    const { api, notify, show } = open({ kind: "group", conversationId: "chat" });
    const answer = later<{ reportId: string }>();
    // The request stays pending until the test resolves it, which leaves time to close one dialog
    // and open another.
    api.reportPeer.mockReturnValue(answer.promise);
    await submit();
    show(null);
    show({ kind: "user", userId: "anna" });
    await act(async () => answer.resolve({ reportId: "report" }));
    expect(notify).toHaveBeenCalledExactlyOnceWith(expect.stringMatching(/^Жалоба отправлена/));
    // A close coming from the first flow would have set the target to null and removed this title.
    expect(shows("Жалоба на пользователя")).toBe(true);
  });

  it("sends nothing about the user's own message", async () => {
    const { api } = open(about(at(1, { senderId: "me", status: "sent" })));
    await submit();
    expect(shows("Пожаловаться можно только на чужое сообщение.")).toBe(true);
    expect(api.reportPeer).not.toHaveBeenCalled();
  });

  it("offers no form on a linked device", () => {
    open({ kind: "user", userId: "anna" }, false);
    expect([/только с основного телефона/, "Спам"].map(shows)).toEqual([true, false]);
  });
});
