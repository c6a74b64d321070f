import { describe, expect, it } from "vitest";
import { aMessage, asMedia } from "../../../tests/support/messages";
import type { ChatMessage } from "../../chatdata/model/message";
import { buildThreadItems, type ThreadItem } from "../../chatdata/thread/threadItems";
import { readBoundaryOf } from "./readRules";

const flags = { firstOfRun: true, lastOfRun: true };
const row = (fields: Partial<ChatMessage>): ThreadItem => ({
  type: "msg",
  m: aMessage("m", fields),
  ...flags,
});
const photo = (sentAt: number) => aMessage(`p${sentAt}`, { ...asMedia("photo"), sentAt, groupId: "album" });
const writtenInto = buildThreadItems([photo(20), photo(21), aMessage("m", { sentAt: 22 }), photo(23)]);

describe("the read boundary", () => {
  it.each<[string, ThreadItem[], number]>([
    ["moves to the newest received message", [row({ sentAt: 30 }), row({ sentAt: 20 })], 30],
    ["looks into albums", [{ type: "collage", ms: [photo(20), photo(21)], ...flags }], 21],
    ["stops before what was written into an album, and stands unseen below it", writtenInto.slice(1), 21],
    ["takes in the whole album once that is seen", writtenInto, 23],
    ["never goes back", [row({ sentAt: 5 })], 10],
    [
      "ignores own messages, system lines and dividers",
      [row({ status: "sent" }), row({ kind: "system" }), { type: "day", label: "", key: "" }],
      10,
    ],
  ])("%s", (_, visible, boundary) => {
    expect(readBoundaryOf(visible, 10)).toBe(boundary);
  });
});
