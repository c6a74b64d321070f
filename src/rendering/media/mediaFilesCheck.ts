import { useEffect, useEffectEvent } from "react";
import { useChatStore } from "../../chatdata/chatData";
import { rebaseToDocumentDir } from "../../chatdata/files/mediaDirectory";
import { type ChatMessage, mediaAddress } from "../../chatdata/model/message";
import { bestEffort } from "../../foundation/async/bestEffort";
import { downloadThumb, ensureMediaShown } from "../../media/download/download";
import { exists } from "../../platform/files";

/** So that scrolling back over a long thread asks the file system nothing. */
const foundPaths = new Set<string>();
/** Media addresses. A poster is asked for once in a run of the app, whatever comes of it. */
const requestedPosters = new Set<string>();

/** Checks the files of the messages when they are first shown, and again when their files or states change. */
export function useMediaFilesCheck(messages: readonly ChatMessage[]): void {
  const changeKey = messages
    .map(({ msgId, mediaState, mediaPath, mediaThumbPath }) =>
      [msgId, mediaState, mediaPath, mediaThumbPath].join("|"),
    )
    .join(";");
  const verifyAll = useEffectEvent(() => {
    for (const message of messages) void verifyMediaFiles(message);
  });
  useEffect(() => {
    if (changeKey) verifyAll();
  }, [changeKey]);
}

export async function verifyMediaFiles(message: ChatMessage): Promise<void> {
  const { kind, media, mediaState, mediaPath } = message;
  if (kind !== "media" || !media) return;
  const claimsFile = mediaState === "local" || mediaState === "downloaded";
  if (claimsFile && mediaPath && !(await fileExists(mediaPath))) {
    return relocate(message, mediaState, mediaPath);
  }
  ensureMediaShown(message);
  if (media.thumb) await requestPoster(message);
}

/** An update of the app may move its documents directory, and the files with it. */
async function relocate(message: ChatMessage, state: "local" | "downloaded", lostPath: string) {
  const { conversationId, senderId, msgId, mediaThumbPath } = message;
  const { setMediaState } = useChatStore.getState();
  const path = rebaseToDocumentDir(lostPath);
  if (!path || !(await fileExists(path))) return setMediaState(conversationId, senderId, msgId, "missing");
  const thumbPath = mediaThumbPath && (rebaseToDocumentDir(mediaThumbPath) ?? mediaThumbPath);
  setMediaState(conversationId, senderId, msgId, state, path, thumbPath);
}

async function requestPoster(message: ChatMessage): Promise<void> {
  if (message.mediaThumbPath && (await fileExists(message.mediaThumbPath))) return;
  const address = mediaAddress(message);
  if (requestedPosters.has(address)) return;
  requestedPosters.add(address);
  bestEffort(downloadThumb(message), "[chat] постер не загружен:");
}

async function fileExists(path: string): Promise<boolean> {
  if (foundPaths.has(path)) return true;
  const found = await exists(path).catch(() => false);
  if (found) foundPaths.add(path);
  return found;
}
