/*
 * Finds out whether the user may write in a conversation, and puts the reason into words.
 * composerBlock gives null when nothing stands in the way; its result otherwise goes to
 * composerBlockText.
 */
import { isClosedGroup } from "../../../chatdata/conversations/groupRules";
import type { ConversationMeta } from "../../../chatdata/model/conversation";
import { activeCalmDown, CalmDownKind, calmDownText } from "../../../foundation/errors/calmDown";
import { t } from "../../../foundation/i18n/translate";
import { serverClock } from "../../../session/serverClock";
import type { CalmDown, IsoTime } from "../../../wire/records";

/** A moderator's reason why the user may not write. */
export type ComposerBlock = { kind: "closedGroup" } | { kind: "messageSendRestricted"; until: IsoTime };

export function composerBlock(
  conversation: Pick<ConversationMeta, "closed"> | null | undefined,
  calmDowns: readonly CalmDown[] | null | undefined,
  now = serverClock.now(),
): ComposerBlock | null {
  // Checked first, so in a closed group a running restriction is not mentioned.
  if (isClosedGroup(conversation)) return { kind: "closedGroup" };
  // Restrictions of other kinds do not count here.
  const calmDown = activeCalmDown(calmDowns, CalmDownKind.MessageSend, now);
  return calmDown ? { kind: "messageSendRestricted", until: calmDown.until } : null;
}

/**
 * The result is a string in each case: if calmDownText has none to give, the bar stays blank.
 */
export function composerBlockText(block: ComposerBlock): string {
  if (block.kind === "closedGroup") return t("chats.closedGroupBar");
  return calmDownText(CalmDownKind.MessageSend, block.until) ?? "";
}
