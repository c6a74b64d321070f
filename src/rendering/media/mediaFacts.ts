import type { ChatMessage } from "../../chatdata/model/message";
import { messageMediaKind } from "../../chatdata/previews/messagePreview";

/** The file is on this device. */
export function isMediaReady(message: ChatMessage): message is ChatMessage & { mediaPath: string } {
  return (message.mediaState === "local" || message.mediaState === "downloaded") && !!message.mediaPath;
}

export const isVideo = (message: ChatMessage) => messageMediaKind(message) === "video";

/** A width, height or length is the sender's choice, and counts as absent unless it makes sense. */
export function stated(amount: number | undefined): number | undefined {
  return amount !== undefined && amount > 0 && Number.isFinite(amount) ? amount : undefined;
}
