import type { ChatMessage } from "../../chatdata/model/message";
import { bestEffort } from "../../foundation/async/bestEffort";
import { downloadMedia } from "../../media/download/download";
import { useQueueItem } from "../../media/queue/sendQueueStore";
import { shortenedName } from "../../platform/fileNames";
import { isMediaReady, stated } from "./mediaFacts";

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

/** So many fit on the two lines of a bubble, and the ending of a longer name stays in sight. */
const SHOWN_NAME_CHARACTERS = 36;

/** Until its upload only the send queue knows the name. */
export function useFileName({ media, msgId }: ChatMessage): string | undefined {
  const waiting = useQueueItem(msgId)?.fileName;
  const name = media?.fileName || waiting;
  return name && shortenedName(name, SHOWN_NAME_CHARACTERS);
}

/** A preview fits into a square, and a picture that is longer than so many times its width is too thin there. */
const LONGEST_PREVIEWED = 2;

/** What has not been prepared yet has its picture from the send queue. */
export function usePictureUri(message: ChatMessage): string | undefined {
  const waiting = useQueueItem(message.msgId)?.previewUri;
  return pictureUriOf(message) ?? waiting;
}

/** The small preview is preferred. Without a good one a photo's own file will do, but not a video's. */
export function pictureUriOf(message: ChatMessage): string | undefined {
  const { media, mediaThumbPath } = message;
  const isPhoto = (media?.mediaKind ?? message.pendingMediaKind) === "photo";
  const photoPath = isPhoto ? message.mediaPath : undefined;
  const [width, height] = [stated(media?.width) ?? 1, stated(media?.height) ?? 1];
  const isThin = Math.max(width / height, height / width) > LONGEST_PREVIEWED;
  const path = (isThin && isMediaReady(message) && photoPath) || mediaThumbPath || photoPath;
  return path && `file://${path}`;
}
