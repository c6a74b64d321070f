import { captionToRichText, type RichTextValue, splitForSend } from "../../content/richText";
import { sendCaptionContinuation } from "../../engine/chatEngine";
import { removeTemp } from "../../media/mediaFiles";
import { enqueueMediaBatch } from "../../media/queue/mediaQueue";
import type { MediaBatchItem } from "../../media/queue/sendBatch";
import { discardPickedCopy } from "../../media/unsentFiles";
import type { VideoNoteClip } from "../../media/videoNote/recorderSession";
import type { PendingAttachment } from "../composer/pendingAttachment";
import { alertCodedError, hasRecipients, type Outbox, replyRefFor, sendIfFirst } from "../sending/outbox";

const warnNotQueued = (error: unknown) =>
  console.warn("[chat] постановка в очередь отправки не удалась:", error);

/** Whether the items were queued. If not, the caption and the reply target are the draft's again. */
export async function sendMediaItems(
  { draft, meta }: Outbox,
  items: readonly MediaBatchItem[],
  { takeDraft }: { takeDraft: boolean },
): Promise<boolean> {
  if (items.length === 0 || !hasRecipients(meta)) return false;

  const { text, replyTarget, giveBack } = draft.getState();
  const captionText = takeDraft ? text.trim() : "";
  const parts = splitCaption(captionText);
  if (!parts) return false;
  draft.setState({ text: takeDraft ? "" : text, replyTarget: undefined });

  const [caption, ...rest] = parts;
  const options = { caption, replyTo: replyRefFor(replyTarget), captionContinues: rest.length > 0 };
  try {
    const anchor = await enqueueMediaBatch(meta.id, items, options);
    if (anchor && options.captionContinues) {
      await sendCaptionContinuation(meta.id, anchor.msgId, anchor.groupId, rest).catch(warnNotQueued);
    }
    sendIfFirst(meta);
    return true;
  } catch (error) {
    warnNotQueued(error);
    giveBack({ text: captionText, replyTarget });
    return false;
  }
}

/** Undefined for a caption that is too long, of which the user has been told. */
function splitCaption(text: string): RichTextValue[] | undefined {
  const caption = captionToRichText(text);
  try {
    return caption.body ? splitForSend(caption) : [];
  } catch (error) {
    alertCodedError(error);
    return undefined;
  }
}

/** Waits for what is still being copied, also when the user leaves the chat meanwhile. */
export async function sendPendingAttachments(outbox: Outbox): Promise<void> {
  const { draft } = outbox;
  const { arriving, arrived, trackSend } = draft.getState();
  if (arriving > 0) await trackSend(async () => void (await arrived()));
  const { attachments, giveBack } = draft.getState();
  if (attachments.length === 0) return;
  // At once, so that a second press finds nothing to send.
  draft.setState({ attachments: [] });
  const queued = await sendMediaItems(outbox, attachments.map(toBatchItem), { takeDraft: true });
  if (!queued) return giveBack({ attachments });
  for (const { edit } of attachments) {
    if (edit) void Promise.all([removeTemp(edit.sourcePath), discardPickedCopy(edit.originalPath)]);
  }
}

function toBatchItem(attachment: PendingAttachment): MediaBatchItem {
  const { mediaKind, srcPath, fileName, width, height, durationMs, waveform } = attachment;
  const { videoTranscode = "compress", tempSource } = attachment;
  const pick = {
    mime: sentMime(attachment),
    fileName,
    width,
    height,
    durationMs,
    waveform,
    videoTranscode: mediaKind === "video" ? videoTranscode : undefined,
    tempSource: attachment.edit ? (true as const) : tempSource,
  };
  return { mediaKind, srcPath, pick };
}

/** Photos and videos are encoded anew, unless a video is to go as it is. */
export function sentMime(source: Pick<PendingAttachment, "mediaKind" | "mime" | "videoTranscode">): string {
  if (source.mediaKind === "photo") return "image/jpeg";
  return source.mediaKind === "video" && source.videoTranscode !== "original" ? "video/mp4" : source.mime;
}

export async function sendVoice(outbox: Outbox, srcPath: string, durationMs: number, waveform?: number[]) {
  const pick = { mime: "audio/mp4", durationMs, waveform, tempSource: true } as const;
  await sendAtOnce(outbox, { mediaKind: "voice", srcPath, pick }, { takeDraft: false });
}

export async function sendVideoNote(outbox: Outbox, { path, side, durationMs }: VideoNoteClip) {
  const pick = { mime: "video/mp4", width: side, height: side, durationMs, tempSource: true } as const;
  await sendAtOnce(outbox, { mediaKind: "videoNote", srcPath: path, pick }, { takeDraft: false });
}

export async function sendFile(outbox: Outbox, { mediaKind, srcPath, mime, fileName }: PendingAttachment) {
  await sendAtOnce(outbox, { mediaKind, srcPath, pick: { mime, fileName } }, { takeDraft: true });
}

/** Nobody speaks for ten minutes twice: what the queue has not taken waits above the input. */
async function sendAtOnce(
  outbox: Outbox,
  { mediaKind, srcPath, pick }: MediaBatchItem,
  options: { takeDraft: boolean },
): Promise<void> {
  if (await sendMediaItems(outbox, [{ mediaKind, srcPath, pick }], options)) return;
  outbox.draft.getState().giveBack({ attachments: [{ mediaKind, srcPath, ...pick }] });
}
