/*
 * Pins the one-line preview of a message to its exact Russian text, one table row for each case. A
 * row overrides a few fields of a built message and the result must match to the character, so a
 * changed translation fails here too.
 */
import { expect, it } from "vitest";
import { aMessage, asMedia } from "../../../tests/support/messages";
import type { ChatMessage } from "../model/message";
import { messagePreviewText } from "./messagePreview";

const emojiOf = ({ pack }: { pack: string }) => (pack === "cats" ? "😺" : undefined);

// A tombstone wins over the photo and the body it still carries. A voice length of 65400 ms is cut
// to 01:05, and a length of 0 counts as unknown.
it.each<[string, Partial<ChatMessage>]>([
  [" as written \n", { body: " as written \n" }],
  ["📷 Фото · Привет", { ...asMedia("photo"), body: "Привет" }],
  ["Сообщение удалено", { ...asMedia("photo"), body: "Привет", deleted: true }],
  ["Сообщение недоступно: нарушает закон", { deleted: true, deletedNotice: "law" }],
  ["🎤 01:05", asMedia("voice", { durationMs: 65400 })],
  ["🎤 Голосовое сообщение", asMedia("voice", { durationMs: 0 })],
  ["🎬 Видео", { kind: "media", pendingMediaKind: "video" }],
  ["only a caption", { kind: "media", body: "only a caption" }],
  ["😺 Стикер", { kind: "sticker", sticker: { pack: "cats", id: "1" } }],
  ["🏷 Стикер", { kind: "sticker", sticker: { pack: "unknown", id: "1" } }],
  ["Геопозиция", { kind: "location", location: { lat: 1, lon: 1 } }],
  ["Геопозиция · Тверская", { kind: "location", location: { lat: 1, lon: 1, address: "Тверская" } }],
  ["Трансляция геопозиции", { kind: "live_location" }],
  ["👤 Контакт", { kind: "contact" }],
  ["🎙 Аудиовстреча", { kind: "group_call" }],
])("previews a message as %j", (text, fields) => {
  expect(messagePreviewText(aMessage("m", fields), emojiOf)).toBe(text);
});
