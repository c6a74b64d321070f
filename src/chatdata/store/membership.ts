/*
 * Works out what a participant change does to a member list and which system line tells of it.
 * Both functions accept any string as the action and treat an unknown one as no change and no
 * line.
 */
import type { TextKey } from "../../foundation/i18n/bundles";
import type { ParticipantAction } from "../../wire/updates";
import type { Member } from "../model/conversation";

const PARTICIPANT_ACTIONS: readonly ParticipantAction[] = [
  "added",
  "deleted",
  "promoted",
  "demoted",
  "accountDeleted",
];

/**
 * Narrows an unchecked value to the union by comparing it with the list above.
 */
export function isKnownParticipantAction(value: unknown): value is ParticipantAction {
  return PARTICIPANT_ACTIONS.some((action) => action === value);
}

/**
 * Never alters the given array. The same array comes back when nothing is to be done, which
 * `applyParticipantChange` relies on to skip the update.
 */
export function membersAfter(
  members: Member[],
  userId: string,
  action: string,
  displayName: string,
): Member[] {
  switch (action) {
    case "added":
      return members.some((member) => member.userId === userId)
        ? members
        : [...members, { userId, displayName, role: "member" }];
    case "deleted":
    case "accountDeleted":
      // `filter` builds a new array even if the user was not in it, so this counts as a change.
      return members.filter((member) => member.userId !== userId);
    case "promoted":
    case "demoted": {
      const role = action === "promoted" ? "admin" : "member";
      return members.map((member) => (member.userId === userId ? { ...member, role } : member));
    }
    default:
      return members;
  }
}

/** `self` says that the member joined or left by themselves. No line is written for a deleted account. */
export function participantLineKey(action: string, self: boolean): TextKey | undefined {
  switch (action) {
    case "added":
      return self ? "chats.system.joined" : "chats.system.added";
    case "deleted":
      return self ? "chats.system.left" : "chats.system.removed";
    case "promoted":
      return "chats.system.promoted";
    case "demoted":
      return "chats.system.demoted";
    default:
      return undefined;
  }
}
