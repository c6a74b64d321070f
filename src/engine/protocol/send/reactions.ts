import type { ReactionRow } from "../../../chatdata/model/reaction";
import { encodeReactionEnvelope } from "../../../content/envelope/encode";
import type { ReactionTarget } from "../../../content/envelope/payloads";
import { quietly } from "../../../foundation/async/quietly";
import { setTimer } from "../../../platform/clock";
import { type ProtocolContext, type ReactionDraft, routeTo, serverTimeOf, sessionOver } from "../context";
import { sendEnvelope } from "./sendEnvelope";

/**
 * Reactions are debounced, so that someone who tries several emoji in a row notifies the author only of the
 * last.
 */
export const REACTION_DEBOUNCE_MS = 1200;

/** The user's own row replaces the stored one whatever their times: the device's clock may lag. */
const FORCED = { force: true };

/** Completes once the reaction shows here. It is sent later, and taken back when that fails. */
export function sendReaction(
  context: ProtocolContext,
  conversationId: string,
  peerUserId: string | undefined,
  { senderId: targetSenderId, msgId: targetMsgId }: ReactionTarget,
  emoji: readonly string[],
): Promise<void> {
  const route = routeTo(context, conversationId, peerUserId);
  const address = { conversationId, targetSenderId, targetMsgId, reactorId: context.state.myUserId() };
  const isOver = () => sessionOver(context, route.epoch, `реакция на ${targetMsgId}`);

  return context.reactionSteps(async () => {
    const row = { ...address, emoji: [...emoji], reactedAt: context.now() };
    const before = await knownToOthers(context, row);
    if (isOver()) return;
    let draft = context.reactionDrafts.get(targetKey(row));
    draft?.cancelTimer?.();
    try {
      await context.writer.applyReaction(row, FORCED);
      draft = { route, row, before };
    } finally {
      // When the write failed, the earlier draft is still what the user sees, and has to go out.
      if (draft && !isOver()) startWait(context, draft);
    }
  });
}

/** Drafts that are already shown stay on screen: they are neither sent nor rolled back. */
export function dropReactionDrafts({ reactionDrafts, reactionsInFlight }: ProtocolContext): void {
  for (const draft of reactionDrafts.values()) draft.cancelTimer?.();
  reactionDrafts.clear();
  reactionsInFlight.clear();
}

function targetKey({ conversationId, targetSenderId, targetMsgId }: ReactionRow): string {
  return `${conversationId}|${targetSenderId}:${targetMsgId}`;
}

/** While a draft waits or a send is on its way, the stored row is one that nobody else has yet. */
async function knownToOthers(context: ProtocolContext, row: ReactionRow): Promise<ReactionRow | null> {
  const key = targetKey(row);
  const unconfirmed = context.reactionDrafts.get(key) ?? context.reactionsInFlight.get(key);
  if (unconfirmed) return unconfirmed.before;
  const { conversationId, targetSenderId, targetMsgId, reactorId } = row;
  return (await context.db()).getReaction(conversationId, targetSenderId, targetMsgId, reactorId);
}

function startWait(context: ProtocolContext, draft: ReactionDraft): void {
  const key = targetKey(draft.row);
  context.reactionDrafts.set(key, draft);
  draft.cancelTimer = setTimer(() => {
    draft.cancelTimer = undefined;
    void sendDueDraft(context, key);
  }, REACTION_DEBOUNCE_MS);
}

/** One send at a time for a target: a draft that falls due during one is sent when that has ended. */
async function sendDueDraft(context: ProtocolContext, key: string): Promise<void> {
  const { reactionDrafts, reactionsInFlight } = context;
  const draft = reactionDrafts.get(key);
  if (!draft || draft.cancelTimer || reactionsInFlight.has(key)) return;
  reactionDrafts.delete(key);
  reactionsInFlight.set(key, draft);
  const known = await transmit(context, draft);

  await context.reactionSteps(async () => {
    if (sessionOver(context, draft.route.epoch, `реакция на ${draft.row.targetMsgId}`)) return;
    reactionsInFlight.delete(key);
    const next = reactionDrafts.get(key);
    if (!next) {
      return quietly(
        context.writer.applyReaction(known ?? { ...draft.row, emoji: [], reactedAt: 0 }, FORCED),
      );
    }
    next.before = known;
    void sendDueDraft(context, key);
  });
}

/** Completes with the row that everybody else has afterwards. */
async function transmit(context: ProtocolContext, { route, row, before }: ReactionDraft) {
  const { conversationId, targetSenderId: senderId, targetMsgId: msgId, reactorId, emoji } = row;
  const envelope = encodeReactionEnvelope(conversationId, { senderId, msgId }, emoji);
  const pushTo = senderId === reactorId ? [] : [senderId];
  try {
    const answer = await sendEnvelope(context, route, envelope, {
      service: true,
      pushTo,
      pushPriority: "normal",
    });
    return { ...row, reactedAt: serverTimeOf(context, answer) };
  } catch (error) {
    if (route.epoch === context.epoch) console.warn("[chat] реакция не отправилась — откат:", error);
    return before;
  }
}
