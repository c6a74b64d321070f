/*
 * Renders a sticker bubble for several states of the catalogue, checks which text comes first, and
 * checks that the pack was requested exactly once.
 */
import { expect, it, vi } from "vitest";
import { aMessage } from "../../../tests/support/messages";
import { renderThemed } from "../../../tests/support/renderThemed";
import { type StickerState, useStickerStore } from "../../chatdata/stickers/stickerStore";
import { StickerBubble } from "./StickerBubble";

const CATS = { id: "cats", title: "Cats", version: 1, stickers: [{ id: "purr", url: "", emoji: "😺" }] };

// A spinner has no text, so a digit at the start means that nothing but the time is written.
it.each<[string, Partial<StickerState>, RegExp]>([
  ["a spinner while the catalogue is unread", { hydrated: false, status: "error" }, /^\d/],
  ["a spinner while it loads", { status: "loading" }, /^\d/],
  ["the emoji while the file is missing", { packs: [CATS] }, /^😺/],
  ["the plaque once the catalogue lacks the sticker", {}, /^🏷 Стикер/],
  ["the plaque when the catalogue could not be fetched", { status: "error" }, /^🏷 Стикер/],
])("shows %s", (_, state, text) => {
  const ensurePack = vi.fn(async () => {});
  // The base is a catalogue that is read, ready and without packs; a case overrides only what it
  // names.
  useStickerStore.setState({ packs: [], hydrated: true, status: "ready", ensurePack, ...state });
  const message = aMessage("m", { kind: "sticker", sticker: { pack: "cats", id: "purr" } });
  expect(renderThemed(<StickerBubble message={message} />).container.textContent).toMatch(text);
  expect(ensurePack.mock.calls).toEqual([["cats"]]);
});
