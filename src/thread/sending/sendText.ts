import { isNothingAppended, sendEditMessage, sendTextMessage } from "../../engine/chatEngine";
import { isChatDeleted } from "../../engine/protocol/refusals";
import { alertError, alertFailure } from "../../foundation/errors/alertFailure";
import { t } from "../../foundation/i18n/translate";
import { Alert } from "../../foundation/trackedToolkit";
import { decideSend, type SendDecision } from "../composer/sendDecision";
import type { Draft } from "./draftStore";
import { ensureThreadConversation, hasRecipients, type Outbox, replyRefFor } from "./outbox";

type Decision<Kind> = Extract<SendDecision, { kind: Kind }>;

/** `input` is the draft with its mentions spelled out as markup. Never fails. */
export async function sendComposerText(outbox: Outbox, input: string): Promise<void> {
  const { draft, meta } = outbox;
  const { sending, editTarget, replyTarget } = draft.getState();
  if (sending || !hasRecipients(meta)) return;

  const decision = decideSend(input, { editing: editTarget, replying: replyTarget });
  if (decision.kind === "ignore") return;
  if (decision.kind === "tooLong") return alertError(t("errors.MESSAGE_TOO_LONG", decision));
  if (decision.kind === "editTooLong") return alertError(t("errors.MESSAGE_EDIT_TOO_LONG", decision));

  draft.setState({ text: "", editTarget: undefined, replyTarget: undefined, sending: true });
  await (decision.kind === "edit" ? sendEdit(outbox, decision) : sendNew(outbox, decision));
  draft.setState({ sending: false });
}

async function sendNew(outbox: Outbox, decision: Decision<"send">): Promise<void> {
  const { draft, meta } = outbox;
  const unsent = { text: decision.draft, replyTarget: decision.replying ?? undefined };
  const conversationId = await ensureThreadConversation(meta);
  if (!conversationId) return draft.getState().giveBack(unsent);
  try {
    await sendTextMessage(conversationId, meta.peerUserId, decision.text, replyRefFor(unsent.replyTarget));
  } catch (error) {
    // A message that has its row shows the failure there, and is retried from there.
    reportFailure(outbox, error, isNothingAppended(error) ? unsent : undefined);
  }
}

async function sendEdit(outbox: Outbox, decision: Decision<"edit">): Promise<void> {
  const { id, peerUserId } = outbox.meta;
  try {
    await sendEditMessage(id, peerUserId, decision.editing, decision.text);
  } catch (error) {
    reportFailure(outbox, error, { text: decision.draft, editTarget: decision.editing });
  }
}

function reportFailure({ draft }: Outbox, error: unknown, unsent: Partial<Draft> | undefined): void {
  if (isChatDeleted(error)) {
    Alert.alert(t("chats.deletedRemotely"));
  } else if (unsent) {
    draft.getState().giveBack(unsent);
    alertFailure(error, t("chats.commandFailed"));
  }
}
