/*
 * Takes the composer's text from the draft to the engine, as a new message or as an edit. Text
 * that is ignored or too long leaves the draft untouched; otherwise the draft is cleared first,
 * and `trackSend` puts back whatever the send returns as unsent. New texts are stored in turn and
 * delivered in the background, while an edit is awaited to its end.
 */
import { useChatStore } from "../../chatdata/chatData";
import { sendEditMessage, storeTextMessage } from "../../engine/chatEngine";
import { isChatDeleted } from "../../engine/protocol/refusals";
import { alertError, alertFailure } from "../../foundation/errors/alertFailure";
import { t } from "../../foundation/i18n/translate";
import { decideSend, type SendDecision } from "../composer/sendDecision";
import type { Unsent } from "./draftStore";
import {
  currentVersionOf,
  hasRecipients,
  type Outbox,
  replyRefFor,
  sendIfFirst,
  unsentAfter,
} from "./outbox";

type Decision<Kind> = Extract<SendDecision, { kind: Kind }>;

/** `input` is the draft with its mentions spelled out as markup. Never fails. */
export async function sendComposerText(outbox: Outbox, input: string): Promise<void> {
  const { draft, meta } = outbox;
  const { editTarget, replyTarget } = draft.getState();
  if (!hasRecipients(meta)) return;

  const decision = decideSend(input, { editing: editTarget, replying: replyTarget });
  if (decision.kind === "ignore") return;
  if (decision.kind === "tooLong") return alertError(t("errors.MESSAGE_TOO_LONG", decision));
  if (decision.kind === "editTooLong") return alertError(t("errors.MESSAGE_EDIT_TOO_LONG", decision));

  // Has to come before `trackSend`: text typed during the send is then kept, and a failed message
  // is not mistaken for one that interrupts an open edit.
  if (decision.kind === "edit") draft.getState().endEdit();
  else draft.setState({ text: "", replyTarget: undefined });
  await draft
    .getState()
    .trackSend(() => (decision.kind === "edit" ? sendEdit(outbox, decision) : sendNew(outbox, decision)));
}

/** Completes once the text is stored. What becomes of it then, its row shows. */
async function sendNew({ draft, meta }: Outbox, decision: Decision<"send">): Promise<Unsent> {
  const unsent = { text: decision.draft, replyTarget: decision.replying ?? undefined };
  const { inTurn, giveBack } = draft.getState();

  async function store(): Promise<void> {
    // Built when the turn comes, so the quote shows the answered message as it is by then.
    const replyTo = replyRefFor(unsent.replyTarget);
    const send = await storeTextMessage(meta.id, meta.peerUserId, decision.text, replyTo);
    // Not awaited, which frees the queue for the next text. `trackSend` may be over when this
    // fails, so the loss goes back through `giveBack`.
    send().then(
      () => sendIfFirst(meta),
      (error) => {
        const lost = unsentAfter(error, unsent);
        if (lost) giveBack(lost);
      },
    );
  }
  try {
    await inTurn(store);
    return undefined;
  } catch (error) {
    return unsentAfter(error, unsent);
  }
}

async function sendEdit({ meta }: Outbox, decision: Decision<"edit">): Promise<Unsent> {
  // Nobody would see the new text of a message that has been deleted meanwhile.
  if (currentVersionOf(decision.editing, useChatStore.getState()).deleted) {
    alertError(t("chats.jump.notFound"));
    // Without `editTarget` the text returns as an ordinary draft, not as an edit of a message that
    // is gone.
    return { text: decision.draft };
  }
  try {
    await sendEditMessage(meta.id, meta.peerUserId, decision.editing, decision.text);
    return undefined;
  } catch (error) {
    if (isChatDeleted(error)) return { text: decision.draft };
    alertFailure(error, t("chats.commandFailed"));
    return { text: decision.draft, editTarget: decision.editing };
  }
}
