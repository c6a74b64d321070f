/*
 * Checks the title and body built for text, media and reaction notices, mainly who is named where
 * and how long texts are cut.
 */
import { expect, it } from "vitest";
import type { IncomingNotice } from "../engine/chatEngine";
import { chatNotificationCopy } from "./chatCopy";

const DIRECT = { conversationId: "c", conversationType: "direct" } as const;
const GROUP = { conversationId: "c", conversationType: "group", chatTitle: "Поход" } as const;
/**
 * This letter is one UTF-16 unit, so the count equals the length that the limits measure.
 */
const a = (count: number) => "а".repeat(count);

// The flag takes four units, so 198 + 4 exceeds 200 and it is dropped whole rather than split. In
// the reaction, 59 units remain beside the ellipsis; the emoji would fill units 59 and 60, so 58
// letters stay.
it.each<[string, IncomingNotice, string, string, string]>([
  ["a group's text", { ...GROUP, kind: "text", body: "Привет" }, "Борис", "Поход", "Борис: Привет"],
  ["a group's text from nobody", { ...GROUP, kind: "text", body: "Привет" }, "", "Поход", "Привет"],
  ["a long text", { ...DIRECT, kind: "text", body: a(250) }, "", "Zuna", `${a(200)}…`],
  ["a flag at the cut", { ...DIRECT, kind: "text", body: `${a(198)}🇷🇺` }, "Борис", "Борис", `${a(198)}…`],
  [
    "a photo with a caption",
    { ...DIRECT, kind: "media", mediaKind: "photo", caption: "Закат", msgId: "m", senderId: "b" },
    "Борис",
    "Борис",
    "📷 Фото · Закат",
  ],
  [
    "a reaction to a text with an emoji at the cut",
    { ...DIRECT, kind: "reaction", emoji: "👍", targetPreview: `${a(58)}😀${a(10)}` },
    "Борис",
    "Борис",
    `👍 к «${a(58)}…»`,
  ],
  [
    "a reaction to no text",
    { ...DIRECT, kind: "reaction", emoji: "👍", targetPreview: "" },
    "Борис",
    "Борис",
    "Реакция 👍",
  ],
])("tells of %s", (_, notice, senderName, title, body) => {
  expect(chatNotificationCopy(notice, senderName)).toMatchObject({ title, body });
});
