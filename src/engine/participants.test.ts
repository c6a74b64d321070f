/*
 * Checks who counts as a participant of direct chats, groups and chats that are not held, with
 * "me" as the signed-in user throughout.
 */
import { expect, it } from "vitest";
import { isParticipantOf } from "./participants";

const direct = { type: "direct", peerUserId: "anna" } as const;
const group = {
  type: "group" as const,
  members: [{ userId: "boris", displayName: "", role: "member" as const }],
};

// The user is accepted in a group whose members do not list them, but not in a chat that is
// missing.
it.each([
  ["the user themselves", group, "me", true],
  ["the peer", direct, "anna", true],
  ["a member", group, "boris", true],
  ["a stranger to a direct chat", direct, "boris", false],
  ["a stranger to a group", group, "anna", false],
  ["anybody of a group whose members are unknown", { type: "group" } as const, "boris", false],
  ["even the user, when the chat is not held", undefined, "me", false],
  ["nobody, of a chat without a peer", { type: "direct" } as const, undefined, false],
])("judges %s", (_, conversation, userId, expected) => {
  expect(isParticipantOf(conversation, "me", userId)).toBe(expected);
});
