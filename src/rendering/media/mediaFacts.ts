import type { ChatMessage } from "../../chatdata/model/message";
import { messageMediaKind } from "../../chatdata/previews/messagePreview";

/** The file is on this device. */
export function isMediaReady(message: ChatMessage): message is ChatMessage & { mediaPath: string } {
  const { mediaState, mediaPath } = message;
  return (mediaState === "local" || mediaState === "downloaded") && !!mediaPath;
}

export function needsDownload({ mediaState }: ChatMessage): boolean {
  return mediaState === "missing" || mediaState === "failed";
}

export const isVideo = (message: ChatMessage) => messageMediaKind(message) === "video";

/** The address of a small picture of a photo or video. A video's own file is no picture. */
export function thumbUri(message: ChatMessage): string | undefined {
  const path = message.mediaThumbPath ?? (messageMediaKind(message) === "photo" ? message.mediaPath : undefined);
  return path && `file://${path}`;
}

/** A width, height or length is the sender's choice, and counts as absent unless it makes sense. */
export function stated(amount: number | undefined): number | undefined {
  return amount !== undefined && amount > 0 && Number.isFinite(amount) ? amount : undefined;
}
