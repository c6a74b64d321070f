/*
 * Tests voice messages and video notes through rendered bubbles and a fake platform that stands
 * for the audio player, the video player and the files. Tests press buttons by their spoken names,
 * then drive the fake player to a position, a key press or an end, and compare the bubble with the
 * player's state. Playback belongs to no bubble, so it survives an unmount and has to be stopped
 * after each test.
 */
import { act, fireEvent, screen } from "@testing-library/react";
import { afterEach, beforeEach, expect, it } from "vitest";
import { aMessage, asMedia } from "../../../tests/support/messages";
import { renderThemed } from "../../../tests/support/renderThemed";
import type { ChatMessage } from "../../chatdata/model/message";
import { keepSilent } from "../../media/sound";
import { useVideoNotePlaybackStore } from "../../media/videoNote/playbackStore";
import { pickAutoplayNote } from "../../media/videoNote/videoNoteRules";
import { stopPlayback } from "../../media/voice/currentPlayback";
import { cacheDir } from "../../platform/files";
import { testPlatform as t } from "../../platform/testing";
import { MessageBubble } from "../bubbles/MessageBubble";

/**
 * Voice messages and notes share this one path, which beforeEach fills; a test that needs an
 * absent file overrides it.
 */
const FILE = { mediaState: "downloaded", mediaPath: `${cacheDir}/sound` } as const;
const voice = (fields?: Partial<ChatMessage>) =>
  aMessage("voice", { ...asMedia("voice", { durationMs: 8000, waveform: [1] }), ...FILE, ...fields });
const note = (id: string, fields?: Partial<ChatMessage>) =>
  aMessage(id, { ...asMedia("videoNote"), ...FILE, ...fields });

const show = (...messages: ChatMessage[]) =>
  renderThemed(
    messages.map((message) => <MessageBubble key={message.msgId} message={message} mine={false} />),
  );
/**
 * The async act also lets promises started by the click settle before the test goes on.
 */
const press = (name: string | RegExp) =>
  act(async () => void fireEvent.click(screen.getByRole("button", { name })));
const voiceText = () => screen.getByTestId("audio-bubble").textContent;

beforeEach(() => t.files.put(FILE.mediaPath, "sound"));
// Playback is stopped while the fake platform still holds its player, and only then is the
// platform reset.
afterEach(() => {
  stopPlayback();
  t.reset();
});

it("counts a voice message's time, changes its rate, and resets when a note takes the sound", async () => {
  show(voice(), note("note"));
  await press("Слушать");
  // Moves the player to 3 of 8 seconds, so the bubble reads 00:03, followed directly by the new
  // rate 1.5×.
  t.audio.reach(3000, 8000);
  await press("Скорость 1×");
  expect([voiceText(), t.audio.playing?.rate]).toEqual(["00:031.5×", 1.5]);

  // Starting the note ends the voice playback: the bubble goes back to its full length of 00:08
  // and loses the rate button.
  await press(/Видеосообщение/);
  expect([voiceText(), t.audio.playing]).toEqual(["00:08", undefined]);
  expect(screen.queryByTestId("video-note-viewer")).not.toBeNull();
  // The end of the video closes the viewer without a press.
  t.video.fire("video", "onEnd");
  expect(screen.queryByTestId("video-note-viewer")).toBeNull();
});

it("is still shown as playing after its bubble has scrolled away and back", async () => {
  const { unmount } = show(voice());
  await press("Слушать");
  // A fresh bubble is mounted while the sound goes on, so it has to take its state from the
  // running playback.
  unmount();
  show(voice());
  t.audio.reach(3000, 8000);
  expect(voiceText()).toContain("00:03");
  await press("Пауза");
  expect(t.audio.playing?.paused).toBe(true);
});

it("shows what a key of the headphones does, which a recording refuses", async () => {
  show(voice());
  await press("Слушать");
  t.audio.pressKey();
  expect(screen.queryByRole("button", { name: "Слушать" })).not.toBeNull();
  t.audio.pressKey();
  expect(screen.queryByRole("button", { name: "Пауза" })).not.toBeNull();
  // The third key press pauses again, so the fourth, made during enforced silence, would resume.
  // It is refused with one alert, and the sound stays paused.
  t.audio.pressKey();
  const endSilence = keepSilent();
  t.audio.pressKey();
  endSilence();
  expect([t.audio.playing?.paused, t.alerts.shown.length]).toEqual([true, 1]);
  expect(screen.queryByRole("button", { name: "Слушать" })).not.toBeNull();
});

it("tells of a file that does not play, and shows no pause button", async () => {
  // Nothing was put at this path, so playback fails. The play button must be there again, with no
  // player left and an alert shown.
  show(voice({ mediaPath: `${cacheDir}/lost` }));
  await press("Слушать");
  expect(await screen.findByRole("button", { name: "Слушать" })).not.toBeNull();
  expect([t.audio.playing, t.alerts.shown]).toMatchObject([
    undefined,
    [{ message: "Не удалось открыть файл" }],
  ]);
});

// The length stays visible beside the reason: a failed download offers a retry, and a deleted file
// says so.
it.each([
  ["failed", "00:08 · Повторить"],
  ["deleted", "00:08 · Файл удалён автором"],
] as const)("tells of a voice message whose file is %s", (mediaState, text) => {
  show(voice({ mediaState }));
  expect(voiceText()).toBe(text);
});

// Unlike sound, an open viewer does not outlive its bubble: the remounted note starts closed.
it("does not reopen the viewer of a note that has scrolled away and back", async () => {
  const { unmount } = show(note("note"));
  await press(/Видеосообщение/);
  unmount();
  show(note("note"));
  expect(screen.queryByTestId("video-note-viewer")).toBeNull();
});

it("loops only the first note in sight that has its file", () => {
  // Note a has no path and is passed over, b is the first with a file, and c comes too late, hence
  // false, true, false.
  const notes = [note("a", { mediaPath: undefined }), note("b"), note("c")];
  const items = notes.map((m) => ({ type: "msg", m, firstOfRun: true, lastOfRun: true }) as const);
  useVideoNotePlaybackStore.getState().setAuto(pickAutoplayNote(items));
  show(...notes);
  // A looping note is recognised by an element inside its box whose test id ends in "preview".
  const looping = screen
    .getAllByTestId("video-note")
    .map((box) => box.querySelector("[data-testid$=preview]") !== null);
  expect(looping).toEqual([false, true, false]);
});
