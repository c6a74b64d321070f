import type { ChatMessage } from "../../chatdata/model/message";
import { captionToRichText, type RichTextValue, splitForSend } from "../../content/richText";
import { sendCaptionContinuation } from "../../engine/chatEngine";
import { removeTemp } from "../../media/mediaFiles";
import { enqueueMediaBatch } from "../../media/queue/mediaQueue";
import type { MediaBatchItem } from "../../media/queue/sendBatch";
import { discardPickedCopy } from "../../media/unsentFiles";
import type { VideoNoteClip } from "../../media/videoNote/recorderSession";
import type { OnChosen } from "../../platform/mediaPicker";
import { askBeforeLeaving } from "../../platform/unsavedWork";
import type { PendingAttachment } from "../composer/pendingAttachment";
import type { DraftStore, Unsent } from "../sending/draftStore";
import { alertCodedError, hasRecipients, type Outbox, replyRefFor, sendIfFirst } from "../sending/outbox";
import { sendComposerText } from "../sending/sendText";

/** What goes with the files. It is taken at the press: while they are copied, the user writes the next message. */
interface Written {
  text: string;
  /** The text as it is sent: the caption, and what is too long for it. */
  parts: RichTextValue[];
  replyTarget?: ChatMessage;
}

/**
 * What was sent while it was still being copied. Nothing joins it any more: a text that is sent meanwhile is a message of
 * its own, and what is picked meanwhile waits for the next press.
 */
const leaving = new Set<{ draft: DraftStore }>();

const isLeaving = (draft: DraftStore) => [...leaving].some((one) => one.draft === draft);

const warnNotQueued = (error: unknown) =>
  console.warn("[chat] постановка в очередь отправки не удалась:", error);

function takeReply({ draft }: Outbox): Written {
  const { replyTarget } = draft.getState();
  draft.setState({ replyTarget: undefined });
  return { text: "", parts: [], replyTarget };
}

/** Undefined for a caption that is too long, of which the user has been told. It stays in the input. */
function takeCaption(outbox: Outbox): Written | undefined {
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

/** Sends the attachments with what was written for them. Never fails, and answers what the queue has not taken. */
async function send(
  { meta }: Outbox,
  attachments: readonly PendingAttachment[],
  written: Written,
): Promise<Unsent> {
  const unsent = { text: written.text, replyTarget: written.replyTarget, attachments };
  if (!hasRecipients(meta)) return unsent;
  const [caption, ...rest] = written.parts;
  const options = { caption, replyTo: replyRefFor(written.replyTarget), captionContinues: rest.length > 0 };
  try {
    const anchor = await enqueueMediaBatch(meta.id, attachments.map(toBatchItem), options);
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
    const unsent = await send(outbox, attachments, written);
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

/** Nobody speaks for ten minutes twice: what the queue has not taken waits above the input. */
async function sendAtOnce(outbox: Outbox, attachment: PendingAttachment, written: Written): Promise<void> {
  const unsent = await askBeforeLeaving(send(outbox, [attachment], written));
  if (unsent) outbox.draft.getState().giveBack(unsent);
}
