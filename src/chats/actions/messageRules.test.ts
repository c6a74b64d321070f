/*
 * Checks which actions each sort of message offers, and which of them remain in a read-only
 * thread. `offered` puts one message to four rules and joins the names of those that agree, so
 * that a row of the table needs just one string to compare.
 */
import { expect, it } from "vitest";
import { aMessage, asMedia } from "../../../tests/support/messages";
import type { ChatMessage } from "../../chatdata/model/message";
import {
  canCopyText,
  canDeleteForAll,
  canDeleteForMe,
  isAllowedInThread,
  isForwardable,
} from "./messageRules";

/**
 * The names come out in the order of the keys below, which the expected strings have to follow.
 */
function offered(message: ChatMessage): string {
  const offers = {
    copy: canCopyText(message),
    forward: isForwardable(message),
    forAll: canDeleteForAll(message, "me"),
    forMe: canDeleteForMe(message),
  };
  return Object.entries(offers)
    .flatMap(([name, isOffered]) => (isOffered ? name : []))
    .join(" ");
}

// Each row changes a received text with server id "s1". In the two rows about decryption the
// server id equals the message's own id, "m1", and that alone leaves only "forMe".
it.each<[string, Partial<ChatMessage>, string]>([
  ["a received text", {}, "copy forward forMe"],
  ["an own sent text", { senderId: "me", status: "sent" }, "copy forward forAll forMe"],
  ["a text on its way", { senderId: "me", status: "sending" }, "copy"],
  ["a text that failed", { senderId: "me", status: "failed" }, "copy forMe"],
  ["an own deleted message", { senderId: "me", status: "sent", deleted: true }, "forMe"],
  ["a message that could not be decrypted", { serverId: "m1" }, "forMe"],
  ["an own one of these", { serverId: "m1", senderId: "me", status: "sent" }, "forMe"],
  ["a photo with a blank caption", { ...asMedia("photo"), body: " " }, "forward forMe"],
  ["a photo without its descriptor", { kind: "media" }, "copy forMe"],
  ["a sticker", { kind: "sticker" }, "forward forMe"],
  ["a live location", { kind: "live_location" }, "forMe"],
])("%s allows the right things", (_, fields, expected) => {
  // `fields` is spread last, so a row can override the defaults.
  expect(offered(aMessage("m1", { body: "text", serverId: "s1", ...fields }))).toBe(expected);
});

it("allows in a read-only thread only what sends nothing", () => {
  const actions = ["reply", "copy", "deleteForAll", "deleteForMe", "pinAll", "pinMe"];
  expect(actions.filter((action) => isAllowedInThread(action, true))).toEqual([
    "copy",
    "deleteForMe",
    "pinMe",
  ]);
  expect(actions.every((action) => isAllowedInThread(action, false))).toBe(true);
});
