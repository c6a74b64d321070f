import type { ReactionRow } from "../../../chatdata/model/reaction";
import { encodeReactionEnvelope } from "../../../content/envelope/encode";
import type { ReactionTarget } from "../../../content/envelope/payloads";
import { quietly } from "../../../foundation/async/quietly";
import { setTimer } from "../../../platform/clock";
import { type Period, serverTimeOf } from "../period";
import { untilTaken } from "./changes";
import type { ReactionDraft } from "./reactionDrafts";
import { sendCommand } from "./transmit";

/**
 * Reactions are debounced, so that someone who tries several emoji in a row notifies the author only of the
 * last.
 */
export const REACTION_DEBOUNCE_MS = 1200;

/** The user's own row replaces the stored one whatever their times: the device's clock may lag. */
const FORCED = { force: true };

/** Completes once the reaction shows here. It is sent later, and taken back when that fails. */
export function sendReaction(
  period: Period,
  conversationId: string,
  peerUserId: string | undefined,
  { senderId: targetSenderId, msgId: targetMsgId }: ReactionTarget,
  emoji: readonly string[],
): Promise<void> {
  const route = { conversationId, peerUserId };
  const address = { conversationId, targetSenderId, targetMsgId, reactorId: period.state.myUserId() };

  return period.reactions.steps(async () => {
    const row = { ...address, emoji: [...emoji], reactedAt: period.now() };
    const before = await knownToOthers(period, row);
    let draft = period.reactions.waiting.get(targetKey(row));
    draft?.cancelTimer?.();
    try {
      await period.db.noteUnsentReaction({ row, before });
      await period.writer.applyReaction(row, FORCED);
      draft = { route, row, before };
    } finally {
      // When the write failed, the earlier draft is still what the user sees, and has to go out.
      if (draft) startWait(period, draft);
    }
  });
}

/**
 * Sends what the app showed before it stopped, and had not sent. The server has delivered its backlog by now, so it is known
 * whether the user has reacted anew on another device.
 */
export function resumeReactions(period: Period): Promise<void> {
  const { waiting, inFlight, steps } = period.reactions;
  return steps(async () => {
    for (const unsent of await period.db.unsentReactions()) {
      if (!unsent || waiting.has(targetKey(unsent.row)) || inFlight.has(targetKey(unsent.row))) continue;
      const { conversationId, reactedAt } = unsent.row;
      const isShown = (await storedReaction(period, unsent.row))?.reactedAt === reactedAt;
      const peerUserId = period.state.conversation(conversationId)?.peerUserId;
      if (isShown) startWait(period, { ...unsent, route: { conversationId, peerUserId } });
      else await period.db.dropUnsentReaction(unsent.row);
    }
  });
}

function targetKey({ conversationId, targetSenderId, targetMsgId }: ReactionRow): string {
  return `${conversationId}|${targetSenderId}:${targetMsgId}`;
}

/** While a draft waits or a send is on its way, the stored row is one that nobody else has yet. */
async function knownToOthers(period: Period, row: ReactionRow): Promise<ReactionRow | null> {
  const key = targetKey(row);
  const unconfirmed = period.reactions.waiting.get(key) ?? period.reactions.inFlight.get(key);
  return unconfirmed ? unconfirmed.before : storedReaction(period, row);
}

const storedReaction = (
  { db }: Period,
  { conversationId, targetSenderId, targetMsgId, reactorId }: ReactionRow,
) => db.getReaction(conversationId, targetSenderId, targetMsgId, reactorId);

function startWait(period: Period, draft: ReactionDraft): void {
  const key = targetKey(draft.row);
  period.reactions.waiting.set(key, draft);
  draft.cancelTimer = setTimer(() => {
    draft.cancelTimer = undefined;
    void sendDueDraft(period, key);
  }, REACTION_DEBOUNCE_MS);
}

/** One send at a time for a target: a draft that falls due during one is sent when that has ended. */
async function sendDueDraft(period: Period, key: string): Promise<void> {
  const { waiting, inFlight } = period.reactions;
  const draft = waiting.get(key);
  if (!draft || draft.cancelTimer || inFlight.has(key)) return;
  waiting.delete(key);
  inFlight.set(key, draft);
  const known = await transmit(period, draft);

  await period.reactions.steps(async () => {
    inFlight.delete(key);
    const next = waiting.get(key);
    if (!next) {
      if (known === draft.before && !period.isOver()) period.hooks.reactionTakenBack();
      const row = known ?? { ...draft.row, emoji: [], reactedAt: 0 };
      await quietly(period.writer.applyReaction(row, FORCED));
      await quietly(period.db.dropUnsentReaction(row));
      return;
    }
    next.before = known;
    await quietly(period.db.noteUnsentReaction({ row: next.row, before: known }));
    void sendDueDraft(period, key);
  });
}

/** Completes with the row that everybody else has afterwards. */
async function transmit(period: Period, { route, row, before }: ReactionDraft) {
  const { conversationId, targetSenderId: senderId, targetMsgId: msgId, reactorId, emoji } = row;
  const envelope = encodeReactionEnvelope(conversationId, { senderId, msgId }, emoji);
  const pushTo = senderId === reactorId ? [] : [senderId];
  try {
    const answer = await untilTaken(period, () =>
      sendCommand(period, route, envelope, { service: true, pushTo, pushPriority: "normal" }),
    );
    return { ...row, reactedAt: serverTimeOf(period, answer) };
  } catch (error) {
    console.warn("[chat] реакция не отправилась — откат:", error);
    return before;
  }
}
