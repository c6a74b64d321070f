import { createRetries } from "../../../foundation/async/retries";
import { isRefusal } from "../../../foundation/errors/errorBody";
import { StayOverError } from "../../../foundation/errors/stayOverError";
import { fetchToFile, type TransferProgress } from "../../../media/transfer/blobTransfer";
import { writeText } from "../../../platform/files";
import { PlatformError } from "../../../platform/nativeModule";
import type { Stay } from "../../../session/account/stay";

export interface ArchiveLink {
  /** It serves for one download. */
  downloadUrl: string;
  /** Gives nothing when the server does not have this archive any more. */
  renewUrl(): Promise<string | undefined>;
}

/** With the growing pauses between them, these tries outlast a line that is down for two minutes. */
const TRIES_WITHOUT_PROGRESS = 8;

const DOWNLOAD = "download";

/** A whole history takes long, and one break of the line must not cost what has arrived: it goes on from there. */
export async function downloadArchive(
  stay: Stay,
  { downloadUrl, renewUrl }: ArchiveLink,
  path: string,
  onProgress: TransferProgress,
): Promise<void> {
  // Begun while the line is up: what writes the file may have to come over it first.
  await writeText(path, "");
  const retries = createRetries();
  let furthest = 0;
  let triesLeft = TRIES_WITHOUT_PROGRESS;

  function note(done: number, total: number): void {
    if (done > furthest) {
      furthest = done;
      triesLeft = TRIES_WITHOUT_PROGRESS;
      retries.forget(DOWNLOAD);
    }
    onProgress(done, total);
  }

  for (let link: string | undefined = downloadUrl; ; link = undefined) {
    try {
      const url = link ?? (await renewUrl());
      if (!url) throw new PlatformError("GONE", "the server has dropped the archive");
      return await fetchToFile(url, path, { onProgress: note, isContinued: true });
    } catch (error) {
      // The browser may have used up the address by a repeat of its own. If another is refused too, the file is gone.
      triesLeft = isRefused(error) ? Math.min(triesLeft - 1, 1) : triesLeft - 1;
      if (triesLeft === 0 || isFinal(error)) throw error;
      console.warn("[backup] загрузка архива прервалась, продолжу:", error);
    }
    await stay.within(retries.due(DOWNLOAD));
  }
}

const isRefused = (error: unknown) => error instanceof PlatformError && error.code === "REFUSED";

/** Whatever else fails is the line or a server in trouble, and passes. */
const isFinal = (error: unknown) =>
  error instanceof StayOverError ||
  isRefusal(error) ||
  (error instanceof PlatformError && !["NETWORK", "TIMEOUT", "REFUSED"].includes(error.code));
