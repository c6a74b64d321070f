import type { ChatMessage } from "../../chatdata/model/message";
import { captionToRichText, type RichTextValue, splitForSend } from "../../content/richText";
import { sendCaptionContinuation } from "../../engine/chatEngine";
import { enqueueMediaBatch } from "../../media/queue/mediaQueue";
import type { MediaBatchItem } from "../../media/queue/sendBatch";
import type { VideoNoteClip } from "../../media/videoNote/recorderSession";
import { askBeforeLeaving } from "../../platform/unsavedWork";
import type { PendingAttachment } from "../composer/pendingAttachment";
import type { Unsent } from "../sending/draftStore";
import { alertCodedError, hasRecipients, type Outbox, replyRefFor, sendIfFirst } from "../sending/outbox";

/** What goes with the files. It is taken at the press: while they are copied, the user writes the next message. */
export interface Written {
  text: string;
  /** The text as it is sent: the caption, and what is too long for it. */
  parts: RichTextValue[];
  replyTarget?: ChatMessage;
}

const warnNotQueued = (error: unknown) =>
  console.warn("[chat] постановка в очередь отправки не удалась:", error);

function takeReply({ draft }: Outbox): Written {
  const { replyTarget } = draft.getState();
  draft.setState({ replyTarget: undefined });
  return { text: "", parts: [], replyTarget };
}

/** Undefined for a caption that is too long, of which the user has been told. It stays in the input. */
export function takeCaption(outbox: Outbox): Written | undefined {
  const { text, editTarget } = outbox.draft.getState();
  // During an edit the input holds another message.
  if (editTarget) return takeReply(outbox);
  const caption = text.trim();
  const parts = splitCaption(caption);
  if (!parts) return undefined;
  outbox.draft.setState({ text: "" });
  return { ...takeReply(outbox), text: caption, parts };
}

function splitCaption(text: string): RichTextValue[] | undefined {
  const caption = captionToRichText(text);
  try {
    return caption.body ? splitForSend(caption) : [];
  } catch (error) {
    alertCodedError(error);
    return undefined;
  }
}

/** Never fails, and answers what the queue has not taken. */
export async function queueAttachments(
  { draft, meta }: Outbox,
  attachments: readonly PendingAttachment[],
  written: Written,
): Promise<Unsent> {
  const unsent = { text: written.text, replyTarget: written.replyTarget, attachments };
  if (!hasRecipients(meta)) return unsent;
  const [caption, ...rest] = written.parts;
  const options = { caption, replyTo: replyRefFor(written.replyTarget), captionContinues: rest.length > 0 };
  try {
    const enqueue = () => enqueueMediaBatch(meta.id, attachments.map(toBatchItem), options);
    const anchor = await draft.getState().stay.within(enqueue);
    if (anchor && options.captionContinues) {
      await sendCaptionContinuation(meta.id, anchor.msgId, anchor.groupId, rest).catch(warnNotQueued);
    }
    sendIfFirst(meta);
    return undefined;
  } catch (error) {
    warnNotQueued(error);
    return unsent;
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

export function sendVoice(outbox: Outbox, srcPath: string, durationMs: number, waveform?: number[]) {
  const recording = { srcPath, mime: "audio/mp4", durationMs, waveform, tempSource: true } as const;
  return sendAtOnce(outbox, { mediaKind: "voice", ...recording }, takeReply(outbox));
}

export function sendVideoNote(outbox: Outbox, { path, side, durationMs }: VideoNoteClip) {
  const clip = {
    srcPath: path,
    mime: "video/mp4",
    width: side,
    height: side,
    durationMs,
    tempSource: true,
  } as const;
  return sendAtOnce(outbox, { mediaKind: "videoNote", ...clip }, takeReply(outbox));
}

/** Nobody speaks for ten minutes twice: what the queue has not taken waits above the input. */
export async function sendAtOnce(
  outbox: Outbox,
  attachment: PendingAttachment,
  written: Written,
): Promise<void> {
  const unsent = await askBeforeLeaving(queueAttachments(outbox, [attachment], written));
  if (unsent) outbox.draft.getState().giveBack(unsent);
}
