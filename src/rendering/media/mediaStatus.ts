import type { ChatMessage } from "../../chatdata/model/message";
import { bestEffort } from "../../foundation/async/bestEffort";
import { downloadMedia } from "../../media/download/download";
import { useQueueItem } from "../../media/queue/sendQueueStore";
import { isMediaReady } from "./mediaFacts";

export function needsDownload({ mediaState }: ChatMessage): boolean {
  return mediaState === "missing" || mediaState === "failed";
}

/** A failed download says nothing beside a failed send. */
export function showsDownloadBadge(message: ChatMessage, mine: boolean): boolean {
  const isFailedSend = mine && message.status === "failed" && message.mediaState === "failed";
  return needsDownload(message) && !isFailedSend;
}

/** A press opens a file that is here and fetches one that is not; in every other state it does nothing. */
export function pressMedia(message: ChatMessage, open: (path: string) => void): void {
  if (isMediaReady(message)) open(message.mediaPath);
  else if (needsDownload(message)) bestEffort(downloadMedia(message), "[media] скачивание не удалось:");
}

/** Until its upload only the send queue knows the name. */
export function useFileName({ media, msgId }: ChatMessage): string | undefined {
  const waiting = useQueueItem(msgId)?.fileName;
  return media?.fileName || waiting;
}

/** The small preview is preferred. Without one a photo's own file will do, but not a video's. */
export function pictureUriOf(message: ChatMessage): string | undefined {
  const isPhoto = (message.media?.mediaKind ?? message.pendingMediaKind) === "photo";
  const path = message.mediaThumbPath ?? (isPhoto ? message.mediaPath : undefined);
  return path ? `file://${path}` : message.previewUri;
}
