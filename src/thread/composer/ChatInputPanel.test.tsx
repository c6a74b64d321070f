/*
 * Drives the whole composer through its visible labels and test ids, with Owner standing in for
 * the screen that holds the draft. Timers are fake in each test, so time moves only through pass,
 * and everything that may start promises runs inside an async act. The voice tests replace the
 * recorder's functions and write the calls of recorder and owner into one list, which makes their
 * order checkable. Labels are the Russian texts, so a changed translation breaks the lookups.
 */
import { act, fireEvent, screen } from "@testing-library/react";
import { createRef, useState } from "react";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { aMessage } from "../../../tests/support/messages";
import { renderThemed } from "../../../tests/support/renderThemed";
import { later } from "../../../tests/support/scriptedPhone";
import { fromMarkdown } from "../../content/richText";
import { giveWayToCall } from "../../media/giveWay";
import type { VoiceRecording } from "../../media/voice/voiceRecorder";
import * as voiceRecorder from "../../media/voice/voiceRecorder";
import { setString } from "../../platform/clipboard";
import { SafeAreaProvider } from "../../platform/safeArea";
import { testPlatform as t } from "../../platform/testing";
import { ChatInputPanel } from "./ChatInputPanel";
import type { ChatInputPanelProps, ComposerHandle } from "./composerProps";
import { rememberCopy } from "./draft/richPaste";

type Props = Partial<ChatInputPanelProps>;

/**
 * The draft prop is only the starting value: a rerender with another draft, or with none, leaves
 * the typed text alone. draft and onSend are taken out of the props, so the spread at the end can
 * override the defaults but not the state that clears the draft after a send.
 */
function Owner({ draft: firstDraft = "", onSend, ...props }: Props) {
  const [draft, setDraft] = useState(firstDraft);
  return (
    <SafeAreaProvider>
      <ChatInputPanel
        draft={draft}
        onDraftChange={setDraft}
        onSend={(text) => {
          onSend?.(text);
          setDraft("");
        }}
        sending={false}
        editTarget={null}
        onCancelEdit={() => {}}
        replyTarget={null}
        replyAuthorName="Анна"
        onCancelReply={() => {}}
        keyboardOpen={false}
        mentionCandidates={null}
        hasAttachments={false}
        {...props}
      />
    </SafeAreaProvider>
  );
}

/**
 * With the text alone the caret stands at its end; a start alone puts the caret there, and start
 * with end makes a selection.
 */
const type = (text: string, start = text.length, end = start) =>
  t.type("composer-input", text, { start, end });
const draft = () => screen.getByTestId<HTMLTextAreaElement>("composer-input").value;
const slot = () => screen.getByTestId("composer-slot");
/**
 * The async act also waits for promises that the click sets off, such as the start of the
 * recorder.
 */
const press = (label: string) => act(async () => void fireEvent.click(screen.getByLabelText(label)));
/**
 * pass(0) moves no time, but lets due timers and settled promises do their work.
 */
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms));

beforeEach(() => void vi.useFakeTimers());
// Puts back the recorder functions that a test has spied on, so the next one starts from the real
// module.
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

// All five edits run in one act, so no render comes between them and each must build on the result
// of the one before. The first emoji replaces the selected X, the others follow it, the deletion
// takes the whole 👍🏽 although it is several code units long, and 🐻 lands before b.
it("puts edits that come between two renders one after the other", () => {
  const composer = createRef<ComposerHandle>();
  renderThemed(<Owner ref={composer} />);
  type("aXb", 1, 2);
  act(() => {
    for (const emoji of ["😀", "❤️", "👍🏽"]) composer.current?.insertText(emoji);
    composer.current?.deleteBackward();
    composer.current?.insertText("🐻");
  });
  expect(draft()).toBe("a😀❤️🐻b");
});

// The caret stands after a. The first click, at 2999 ms, makes "a\nb" and starts the three seconds
// anew, so a second click 2999 ms later still breaks the line. After 3000 ms of quiet the same
// slot holds the emoji button.
it("offers a line break for three seconds after typing, and formatting for a selection", async () => {
  const { rerender } = renderThemed(<Owner onStickerPanelChange={() => {}} />);
  type("ab", 1);
  await pass(2999);
  fireEvent.click(slot());
  await pass(2999);
  fireEvent.click(slot());
  expect(draft()).toBe("a\n\nb");
  await pass(3000);
  expect(screen.getByLabelText("Смайлики и стикеры")).toBe(slot());

  // Typing on without a selection closes the open format menu. With a selection and an open
  // sticker panel at once, the keyboard button wins the slot.
  type("word", 0, 4);
  await press("Форматирование");
  type("words");
  expect(screen.queryByText("Жирный")).toBeNull();
  type("word", 0, 4);
  rerender(<Owner onStickerPanelChange={() => {}} stickerPanelOpen />);
  expect(screen.getByLabelText("Клавиатура")).toBe(slot());
});

// The selection must stay on the word after each command: the second "bold" takes the asterisks
// off again, and "link" then wraps the same word. An unknown id leaves the draft as it was.
it("takes commands from the system's selection menu for as long as it is mounted", () => {
  const menu = { attach: vi.fn(), detach: vi.fn() };
  t.native.set("TextFormatMenu", menu);
  const { unmount } = renderThemed(<Owner />);
  type("a word", 2, 6);
  const drafts = ["bold", "unknown", "bold", "link"].map((id) => {
    t.emit("textFormatAction", { id });
    return draft();
  });
  expect(drafts).toEqual(["a **word**", "a **word**", "a word", "a [word]()"]);
  unmount();
  // What is detached must be the very thing that was attached last.
  expect(menu.detach).toHaveBeenCalledWith(menu.attach.mock.lastCall?.[0]);
});

it("still knows a mention after an edit that was emptied meanwhile", async () => {
  const onSend = vi.fn();
  const { rerender } = renderThemed(<Owner draft="hi [anna](zuna://user/u1)" onSend={onSend} />);
  rerender(<Owner onSend={onSend} editTarget={aMessage("m1")} />);
  type("");
  type("hi @anna");
  rerender(<Owner onSend={onSend} />);
  await press("Отправить");
  expect(onSend).toHaveBeenCalledWith("hi [anna](zuna://user/u1)");
});

it("shows a loaded mention by its label, sends it as a link, and forgets it with the draft", async () => {
  const onSend = vi.fn();
  renderThemed(<Owner draft="hi [anna](zuna://user/u1)" onSend={onSend} />);
  expect(draft()).toBe("hi @anna");
  await press("Отправить");
  type("@anna");
  await press("Отправить");
  expect(onSend.mock.calls).toEqual([["hi [anna](zuna://user/u1)"], ["@anna"]]);
});

// The paste gets its formatting late, so the draft is read only after pass(0). In the first row
// typedOn repeats the pasted text and changes nothing; in the last, "bold!" no longer matches the
// copy, and replacing it would lose what the user typed.
it.each([
  ["is formatted", "bold", "bold", "**bold**"],
  ["stays plain when the clipboard holds something else", "other", "bold", "bold"],
  ["stays plain when the user has typed on", "bold", "bold!", "bold!"],
])("a pasted copy %s", async (_, clipboard, typedOn, result) => {
  renderThemed(<Owner />);
  rememberCopy({ plain: "bold", rich: fromMarkdown("**bold**") });
  setString(clipboard);
  type("bold");
  type(typedOn);
  await pass(0);
  expect(draft()).toBe(result);
});

// No onSendVoice is given here, so an empty composer shows the send button and not the microphone,
// and the label can be found. An emptied edit keeps its save button, but a press on it does
// nothing.
it.each<[string, Props, string, number]>([
  ["nothing", { draft: " \n" }, "Отправить", 0],
  ["attachments alone", { hasAttachments: true }, "Отправить", 1],
  ["a draft while another is on its way", { draft: "a", sending: true }, "Отправить", 0],
  ["an emptied edit", { editTarget: aMessage("m") }, "Сохранить правку", 0],
])("sending %s", async (_, props, label, sends) => {
  const onSend = vi.fn();
  renderThemed(<Owner {...props} onSend={onSend} />);
  await press(label);
  expect(onSend).toHaveBeenCalledTimes(sends);
});

// The second render passes both targets, so the edit has to win over the reply and not merely
// follow it.
it("an edit hides the reply banner and the attach button", () => {
  const props = { replyTarget: aMessage("m", { body: "question" }), onAttach() {} };
  const { container, rerender } = renderThemed(<Owner {...props} />);
  expect(container.textContent).toBe("Ответ → Аннаquestion");
  rerender(<Owner {...props} editTarget={aMessage("own", { body: "answer" })} />);
  expect(container.textContent).toBe("Редактированиеanswer");
  expect(screen.queryByLabelText("Прикрепить")).toBeNull();
});

describe("a voice message", () => {
  const RECORD = "Записать голосовое";
  const SEND = "Отправить голосовое";

  // Replaces the recorder with functions that note their calls. onSendVoice and onRecordingChange
  // write to the same list, the latter as "true" or "false", so one expected string covers the
  // order of both sides.
  function renderWithRecorder() {
    const calls: string[] = [];
    const note = (call: string) => async () => void calls.push(call);
    // Does nothing until the composer subscribes; from then on it is the composer's own listener,
    // which reach feeds with positions.
    let report = (_ms: number) => {};
    vi.spyOn(voiceRecorder, "startRecording").mockImplementation(note("start"));
    vi.spyOn(voiceRecorder, "cancelRecording").mockImplementation(note("cancel"));
    vi.spyOn(voiceRecorder, "discardRecording").mockImplementation(note("discard"));
    vi.spyOn(voiceRecorder, "stopRecording").mockImplementation(async () => {
      calls.push("stop");
      return { path: "/voice.m4a", durationMs: 600_000 };
    });
    vi.spyOn(voiceRecorder, "subscribeRecordProgress").mockImplementation((listener) => {
      report = listener;
      return () => {};
    });
    const view = renderThemed(
      <Owner onSendVoice={note("send")} onRecordingChange={(on) => calls.push(`${on}`)} />,
    );
    // All positions are reported within one act, so the composer gets them without a render in
    // between.
    const reach = (...positions: number[]) =>
      act(async () => {
        for (const ms of positions) report(ms);
      });
    return { ...view, calls, reach };
  }

  // Below the limit the recorder still runs, so giving up means "cancel". At 600,000 ms it has
  // already been stopped and a file exists, so giving up means "discard", and sending needs no
  // second stop. Rows without a button end by unmounting alone; in the others the unmount must add
  // nothing.
  it.each([
    ["sent", 5000, SEND, "stop send"],
    ["cancelled", 5000, "Отменить запись", "cancel"],
    ["left", 5000, undefined, "cancel"],
    ["held at the limit and sent", 600_000, SEND, "stop send"],
    ["held at the limit and cancelled", 600_000, "Отменить запись", "stop discard"],
    ["held at the limit and left", 600_000, undefined, "stop discard"],
  ])("is %s", async (_, position, button, ending) => {
    const { calls, reach, unmount } = renderWithRecorder();
    await press(RECORD);
    // The second report comes past the limit in the rows with 600,000 ms, and must not stop the
    // recorder twice.
    await reach(position, position + 100);
    if (button) await press(button);
    unmount();
    await pass(0);
    expect(calls.join(" ")).toBe(`start true false ${ending}`);
  });

  // 540,000 ms are nine minutes, which leaves one of the ten. At the limit a notice takes the
  // place of the countdown.
  it("counts down its last minute", async () => {
    const { container, reach } = renderWithRecorder();
    await press(RECORD);
    await reach(540_000);
    expect(container.textContent).toBe("09:00\u221201:00");
    await reach(600_000);
    expect(container.textContent).toBe("10:00Лимит записи");
  });

  // A call stops the recorder but keeps what was said: the list ends with "stop", neither "cancel"
  // nor "discard", and the later press adds only "send".
  it("ends when a call begins, and waits to be sent", async () => {
    const { calls, reach } = renderWithRecorder();
    await press(RECORD);
    await reach(5000);
    await act(async () => giveWayToCall());
    expect(calls.join(" ")).toBe("start true false stop");
    await press(SEND);
    expect(calls.at(-1)).toBe("send");
  });

  it.each([
    ["can be thrown away meanwhile", () => press("Отменить запись")],
    ["records no call that begins meanwhile", () => act(async () => giveWayToCall())],
  ])("says that the microphone is not open yet, and %s", async (_, end) => {
    const { calls, container } = renderWithRecorder();
    const opening = later<void>();
    vi.mocked(voiceRecorder.startRecording).mockReturnValueOnce(opening.promise);
    await press(RECORD);
    expect([container.textContent, screen.queryByLabelText(SEND)]).toEqual(["Включаем микрофон…", null]);
    await end();
    // Throws if the button is absent, so this line is a check too.
    screen.getByLabelText(RECORD);
    await act(async () => opening.resolve());
    expect(calls).toEqual(["cancel"]);
  });

  // Start and stop are replaced for one call and not noted, so the lists begin with "true". While
  // the file is being stored the bar keeps its timer but has no send button. Closing the screen
  // then does not withdraw the message; only the cancel button does, and the stored file is
  // discarded.
  it.each([
    ["stays in sight until it is stored", () => {}, ["true", "false", "send"]],
    ["is sent also when the screen closes meanwhile", (unmount) => unmount(), ["true", "false", "send"]],
    ["can be thrown away until then", () => press("Отменить запись"), ["true", "false", "discard"]],
  ] satisfies [string, (unmount: () => void) => unknown, string[]][])(
    "that was sent %s",
    async (_, meanwhile, expected) => {
      const { calls, unmount } = renderWithRecorder();
      const stored = later<VoiceRecording>();
      vi.mocked(voiceRecorder.startRecording).mockResolvedValueOnce();
      vi.mocked(voiceRecorder.stopRecording).mockReturnValueOnce(stored.promise);
      await press(RECORD);
      await press(SEND);
      expect([screen.queryAllByRole("timer").length, screen.queryByLabelText(SEND)]).toEqual([1, null]);
      await meanwhile(unmount);
      await act(async () => stored.resolve({ path: "/voice.m4a", durationMs: 5000 }));
      expect([calls, screen.queryByRole("timer")]).toEqual([expected, null]);
    },
  );

  // The click is not awaited, so the unmount comes while the start is still pending. "true" must
  // not appear, for the recording never reached the owner.
  it("does not run on when the screen closes while the recorder starts", async () => {
    const { calls, unmount } = renderWithRecorder();
    fireEvent.click(screen.getByLabelText(RECORD));
    unmount();
    await pass(0);
    expect(calls).toEqual(["start", "cancel"]);
  });

  // The refused start is not noted, so "start" and "true" both come from the second attempt.
  it("tells of a refused microphone, and may be tried again", async () => {
    const { calls } = renderWithRecorder();
    vi.mocked(voiceRecorder.startRecording).mockRejectedValueOnce(new Error("refused"));
    await press(RECORD);
    expect(t.alerts.shown.at(-1)?.message).toMatch(/^Нет доступа к микрофону/);
    await press(RECORD);
    expect(calls).toEqual(["start", "true"]);
  });

  // After the voice message is sent, the microphone stands where its send button was. A press
  // right away is ignored, and one 500 ms later starts a new recording.
  it("is not started anew by a double tap on its own send button", async () => {
    const { calls } = renderWithRecorder();
    await press(RECORD);
    await press(SEND);
    await press(RECORD);
    expect(calls.at(-1)).toBe("send");
    await pass(500);
    await press(RECORD);
    expect(calls.slice(-2)).toEqual(["start", "true"]);
  });

  // After a text is sent the button keeps its send label for 1130 ms: at 1129 it is still found as
  // send and does nothing, one millisecond later it is the microphone.
  it("is not started by a second tap on send", async () => {
    const { calls } = renderWithRecorder();
    type("a");
    await press("Отправить");
    await pass(1129);
    await press("Отправить");
    expect(calls).toEqual([]);
    await pass(1);
    await press(RECORD);
    expect(calls).toEqual(["start", "true"]);
  });
});
