// The updates that write a line about somebody into a chat.

import { type NameSources, resolveMemberName } from "../../../chatdata/directory/memberName";
import { parseIsoTime } from "../../../chatdata/model/serverTimes";
import { parseStreak } from "../../../chatdata/model/streak";
import { isKnownParticipantAction } from "../../../chatdata/store/membership";
import {
  peerSecurityLineId,
  peerSecurityText,
  suspiciousWindow,
  unconfirmedNoticeActive,
} from "../../../chatdata/writer/peerSecurity";
import { noteUnknownVariant, variantLabel } from "../../../foundation/errors/unknownVariant";
import { t } from "../../../foundation/i18n/translate";
import type { UpdateOf } from "../../../wire/updates";
import { warnOnFailure } from "../warnOnFailure";
import type { ChatUpdateContext } from "./context";
import { removeChat } from "./removeChat";

/**
 * Changes to the user's own membership and unknown actions are settled by asking the server, and
 * write no line here. A known change to somebody else, or another known action on the user, is
 * written with its line.
 */
export async function applyParticipants(
  { conversationId, userId, byUserId, action, date }: UpdateOf<"updateChatParticipants">,
  context: ChatUpdateContext,
  lineId: string,
): Promise<void> {
  const isMe = userId === context.myUserId();
  const refetch = () => void warnOnFailure("группа не дотянута", () => context.fetchOrForget(conversationId));
  // Whoever has left must not be able to read on with the key that they hold.
  const dropGroupKey = () =>
    context.resetGroupSession(conversationId).catch((error) => {
      console.warn("[updates] сессия группы не сброшена:", error);
      // Passed on so that the update fails and is tried again; a warning alone would leave the old
      // key in use.
      throw error;
    });

  // What an unknown action did to the membership cannot be told from the update, so the whole
  // group is fetched.
  if (!isKnownParticipantAction(action.type)) {
    noteUnknownVariant("updates.chatParticipants.action", variantLabel(action.type));
    return refetch();
  }
  if (isMe && action.type === "added") return refetch();
  if (isMe && action.type === "deleted") {
    await removeChat(context, conversationId, parseIsoTime(date));
    // Read after the removal, so the list is empty when the conversation is gone. If it has stayed
    // with the user, A and B, the write below leaves A and B.
    const members = context.membersOf(conversationId);
    // If the group has stayed for its later messages, only the server knows whether the user is in it again.
    if (members.length > 0) {
      await context.chat().applyMembers(
        conversationId,
        members.filter((member) => member.userId !== userId),
      );
      refetch();
    }
    // Awaited and last: when the reset fails, the retry goes through this whole branch again,
    // removal included.
    return dropGroupKey();
  }

  const nameOf = (id: string) => resolveMemberName(nameSources(conversationId, id, context));
  // Resolved before the write, while the member list can still name somebody who is about to leave
  // it.
  const names = { who: nameOf(userId), by: nameOf(byUserId) };
  // The `finally` drops the key even when the write fails. If both fail, the error of the reset is
  // the one that the batch runner sees.
  try {
    await context
      .chat()
      .applyParticipantChange(
        conversationId,
        userId,
        byUserId,
        action.type,
        names,
        parseIsoTime(date),
        lineId,
      );
  } finally {
    // After the write: a message that set out before it would hand the new key to the old members.
    if (!isMe && (action.type === "deleted" || action.type === "accountDeleted")) await dropGroupKey();
  }
}

/**
 * The streak and its line are independent: one that cannot be parsed leaves the stored streak
 * alone, yet a restoration is still announced. On a retry the same `lineId` marks the line as the
 * same one.
 */
export async function applyStreak(
  { conversationId, streak: sent, restoredBy, date }: UpdateOf<"updateChatStreak">,
  context: ChatUpdateContext,
  lineId: string,
): Promise<void> {
  const streak = parseStreak(sent);
  if (streak) await context.chat().setStreak(conversationId, streak);
  if (!restoredBy || !context.streakLineAllowed(conversationId)) return;
  const body =
    restoredBy === context.myUserId()
      ? t("streak.restoredByMe")
      : t("streak.restoredBy", { name: resolveMemberName(nameSources(conversationId, restoredBy, context)) });
  await context.chat().appendSystem({ conversationId, body, lineId, sentAt: parseIsoTime(date) });
}

export async function applyPeerSecurity(
  event: UpdateOf<"updatePeerSecurity">,
  context: ChatUpdateContext,
): Promise<void> {
  const { userId } = event;
  const sentAt = parseIsoTime(event.at);
  // The notice needs its time, and a retry would bring the same event, so it is passed over as
  // applied.
  if (sentAt === undefined) {
    console.warn(`[updates] updatePeerSecurity без валидного at — пропускаю ${userId}`);
    return;
  }
  const sources = nameSources(context.directConversationIdOf(userId), userId, context);
  // With neither a card nor a member name the text is made without a name.
  const name = sources.card || sources.memberName ? resolveMemberName(sources) : undefined;
  // Only the wording changes when the notice has run out. An "unconfirmed" event that is no longer
  // active reads as "confirmed", while `losesUndelivered` below still goes by the level that was
  // sent and stays true.
  const level = event.level === "unconfirmed" && !unconfirmedNoticeActive(event) ? "confirmed" : event.level;
  await context.chat().applyPeerSecurity({
    userId,
    lineId: peerSecurityLineId(event),
    body: peerSecurityText({ ...event, level }, name),
    sentAt,
    window: suspiciousWindow(event) ?? undefined,
    losesUndelivered: event.level === "unconfirmed",
  });
}

/**
 * Without a conversation, or for somebody who is no longer a member, only the directory card is
 * left to name the user.
 */
function nameSources(
  conversationId: string | undefined,
  userId: string,
  context: ChatUpdateContext,
): NameSources {
  const members = conversationId ? context.membersOf(conversationId) : [];
  return {
    memberName: members.find((member) => member.userId === userId)?.displayName,
    card: context.directoryCard(userId),
  };
}
