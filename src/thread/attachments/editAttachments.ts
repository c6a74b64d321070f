import type { PhotoEditResult } from "../../media/editor/photoEdit";
import { removeTemp } from "../../media/mediaFiles";
import { discardPickedCopy } from "../../media/unsentFiles";
import type { PendingAttachment } from "../composer/pendingAttachment";
import type { DraftStore } from "../sending/draftStore";
import type { Outbox } from "../sending/outbox";

// An edited photo owns two temporary files: its export, and the source that the editor prepared. A recording that could
// not be sent owns its own.
// The file that the user picked is never ours to delete, but the picker's copy of it is.

export function removeAttachment({ draft }: Outbox, index: number): void {
  const { attachments } = draft.getState();
  if (attachments[index]) discardFilesOf(attachments[index]);
  draft.setState({ attachments: attachments.toSpliced(index, 1) });
}

/** The draft ends with its screen, and nobody else knows of its temporary files, unless they wait to be sent. */
export async function discardAttachments(draft: DraftStore): Promise<void> {
  await draft.getState().arrived();
  if (draft.getState().sending) return;
  for (const attachment of draft.getState().attachments) discardFilesOf(attachment);
}

function discardFilesOf(attachment: PendingAttachment): void {
  for (const path of tempFilesOf(attachment)) void removeTemp(path);
  void discardPickedCopy(attachment.edit?.originalPath ?? attachment.srcPath);
}

export function applyPhotoEdit({ draft }: Outbox, photo: PendingAttachment, result: PhotoEditResult): void {
  const { attachments } = draft.getState();
  const edited = withEdit(photo, result);
  const [dropped, kept] = attachments.includes(photo) ? [photo, edited] : [edited, undefined];
  for (const path of tempFilesOf(dropped)) {
    if (!tempFilesOf(kept).includes(path)) void removeTemp(path);
  }
  draft.setState({ attachments: attachments.map((item) => (item === photo ? edited : item)) });
}

function withEdit(photo: PendingAttachment, result: PhotoEditResult): PendingAttachment {
  if (result.kind === "reverted") {
    return { ...photo, srcPath: result.originalPath, width: undefined, height: undefined, edit: undefined };
  }
  const { path, width, height, edit } = result;
  return { ...photo, srcPath: path, width, height, edit };
}

function tempFilesOf(attachment: PendingAttachment | undefined): string[] {
  if (attachment?.edit) return [attachment.srcPath, attachment.edit.sourcePath];
  return attachment?.tempSource ? [attachment.srcPath] : [];
}
