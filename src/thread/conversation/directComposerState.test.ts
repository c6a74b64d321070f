/*
 * Checks which state `directComposerState` picks from the read-only flag, the relation and the
 * deleted peer. The table goes through the gates of a read-only chat, the second test through what
 * overrides them.
 */
import { describe, expect, it } from "vitest";
import type { RelationType } from "../../wire/contacts";
import { directComposerState } from "./directComposerState";

const relation = (type: RelationType, canMessage = false) =>
  ({ type: "contacts.relation", relation: { type }, canMessage, canCall: canMessage }) as const;

describe("the composer of a direct chat", () => {
  it.each([
    [null, null],
    ["contactRelationRequestSent", "requestSent"],
    ["contactRelationRequestReceived", "accept"],
    ["contactRelationBlocked", "unblock"],
    ["contactRelationContact", "invite"],
  ] as const)("gives way to a gate for the relation %s", (type, action) => {
    // A null type passes a null relation, which gives a gate without an action.
    expect(directComposerState(true, type && relation(type))).toEqual({ kind: "gate", action });
  });

  it("is there as soon as either the conversation or the relation allows it, but never for a deleted peer", () => {
    expect(directComposerState(false, relation("contactRelationBlocked")).kind).toBe("write");
    expect(directComposerState(true, relation("contactRelationNone", true)).kind).toBe("write");
    // Without the third argument this would be "write", as the chat is not read-only.
    expect(directComposerState(false, null, true).kind).toBe("deleted");
  });
});
