// What the user picks is first copied into the app, and a long video takes a while. It can be sent before that is done, and
// then leaves by itself while the user goes on writing.

import { removeTemp } from "../../media/mediaFiles";
import { discardPickedCopy } from "../../media/unsentFiles";
import type { OnChosen } from "../../platform/mediaPicker";
import { askBeforeLeaving } from "../../platform/unsavedWork";
import type { PendingAttachment } from "../composer/pendingAttachment";
import type { DraftStore, Unsent } from "../sending/draftStore";
import { hasRecipients, type Outbox } from "../sending/outbox";
import { sendComposerText } from "../sending/sendText";
import { queueAttachments, sendAtOnce, takeCaption, type Written } from "./sendMedia";

/**
 * What was sent while it was still being copied. Nothing joins it any more: a text that is sent meanwhile is a message of
 * its own, and what is picked meanwhile waits for the next press.
 */
const leaving = new Set<{ draft: DraftStore }>();

const isLeaving = (draft: DraftStore) => [...leaving].some((one) => one.draft === draft);

export async function attachPicked(
  draft: DraftStore,
  pick: (onChosen: OnChosen) => Promise<PendingAttachment[]>,
): Promise<void> {
  const { trackArrival, arrived, attach } = draft.getState();
  await trackArrival(async (onChosen) => {
    let isLate = false;
    const picked = await pick((count) => {
      isLate = isLeaving(draft);
      if (!isLate) onChosen(count);
    });
    if (isLate) await arrived();
    attach(picked);
  });
}

/** The file goes with what was written when it was chosen. `pick` answers nothing once it has told the user why. */
export async function sendPickedFile(
  outbox: Outbox,
  pick: (onChosen: OnChosen) => Promise<PendingAttachment | undefined>,
): Promise<void> {
  const { draft, meta } = outbox;
  if (!hasRecipients(meta)) return;
  const { trackArrival, giveBack } = draft.getState();
  const own = { draft };
  const sent = trackArrival(async (onChosen) => {
    let written: Written | undefined;
    const file = await pick((count) => {
      written = takeCaption(outbox);
      leaving.add(own);
      onChosen(count);
    });
    if (file && written) await sendAtOnce(outbox, file, written);
    else if (file) giveBack({ attachments: [file] });
    else if (written) giveBack(written);
  });
  await sent.finally(() => leaving.delete(own));
}

/**
 * Waits for what is still being copied, also when the user leaves the chat meanwhile. `input` is the draft with its
 * mentions as links, which only a text of its own has.
 */
export async function sendPendingAttachments(outbox: Outbox, input: string): Promise<void> {
  const { draft } = outbox;
  const { arriving, arrived, trackSend } = draft.getState();
  if (isLeaving(draft)) return sendComposerText(outbox, input);
  const written = takeCaption(outbox);
  if (!written) return;

  async function sendOnceCopied(written: Written): Promise<Unsent> {
    if (arriving > 0) {
      const own = { draft };
      leaving.add(own);
      await arrived();
      leaving.delete(own);
    }
    const { attachments } = draft.getState();
    if (attachments.length === 0) return written;
    // At once, so that a second press finds nothing to send.
    draft.setState({ attachments: [] });
    const unsent = await queueAttachments(outbox, attachments, written);
    if (!unsent) void discardEditSources(attachments);
    return unsent;
  }
  await trackSend(() => askBeforeLeaving(sendOnceCopied(written)));
}

async function discardEditSources(attachments: readonly PendingAttachment[]): Promise<void> {
  for (const { edit } of attachments) {
    if (edit) await Promise.all([removeTemp(edit.sourcePath), discardPickedCopy(edit.originalPath)]);
  }
}
