/*
 * Runs in a worker and answers each message with the milliseconds that one bare job took:
 * encrypting and hashing a file, scaling a photo, or converting a video. The message names the job
 * and carries the file. An answer does not say which job it belongs to, so a sender should await
 * it before posting the next.
 */
import { sha256 } from "@noble/hashes/sha2.js";
import {
  ALL_FORMATS,
  BlobSource,
  BufferTarget,
  Conversion,
  Input,
  Mp4OutputFormat,
  Output,
  Quality,
} from "mediabunny";

// This is the bare work, with nothing of the app around it. Each job answers the time that it took.

export type Floor = keyof typeof floors;

interface SyncFile {
  read(into: Uint8Array, options: { at: number }): number;
  write(bytes: Uint8Array): number;
  close(): void;
}

const PIECE_BYTES = 1024 * 1024;

/**
 * Creates the file if it is absent. Synchronous handles exist only in workers, and each locks its
 * file until it is closed.
 */
async function openSync(name: string): Promise<SyncFile> {
  const handle = await (await navigator.storage.getDirectory()).getFileHandle(name, { create: true });
  return (await handle.createSyncAccessHandle()) as unknown as SyncFile;
}

async function timed(work: () => Promise<unknown>): Promise<number> {
  const startedAt = performance.now();
  await work();
  return performance.now() - startedAt;
}

const floors = {
  async cipher(file: Blob) {
    const [source, target] = [await openSync("floor-source"), await openSync("floor-target")];
    // The source is written before the clock starts; only reading it back belongs to the work.
    source.write(new Uint8Array(await file.arrayBuffer()));
    const key = await crypto.subtle.generateKey({ name: "AES-GCM", length: 256 }, false, ["encrypt"]);
    const piece = new Uint8Array(PIECE_BYTES);
    return timed(async () => {
      const digest = sha256.create();
      for (let at = 0; at < file.size; at += PIECE_BYTES) {
        // The one buffer is reused for each piece, and the last is cut to what was read: a file of
        // 2.5 MiB gives two full pieces and one of half the size.
        const plain = piece.subarray(0, source.read(piece, { at }));
        const sealed = new Uint8Array(
          await crypto.subtle.encrypt({ name: "AES-GCM", iv: new Uint8Array(12) }, key, plain),
        );
        // The digest covers the encrypted bytes, which are 16 longer than the plain piece because
        // of the authentication tag.
        digest.update(sealed);
        target.write(sealed);
      }
      // Closing releases the locks, so that the next run can open the same two names.
      for (const handle of [source, target]) handle.close();
    });
  },

  photo: (file: Blob) =>
    timed(async () => {
      // The size has the proportions 4:3, so a photo of 4000 by 3000 is scaled without distortion.
      const canvas = new OffscreenCanvas(2048, 1536);
      const ctx = canvas.getContext("2d", { willReadFrequently: true });
      if (!ctx) throw new Error("There is no canvas.");
      ctx.imageSmoothingQuality = "high";
      ctx.drawImage(await createImageBitmap(file), 0, 0, canvas.width, canvas.height);
      await canvas.convertToBlob({ type: "image/jpeg", quality: 0.8 });
    }),

  video: (file: Blob) =>
    timed(async () => {
      // The result stays in memory, so no writing to storage is part of this time.
      const conversion = await Conversion.init({
        input: new Input({ source: new BlobSource(file), formats: ALL_FORMATS }),
        output: new Output({ format: new Mp4OutputFormat(), target: new BufferTarget() }),
        video: { width: 1280, height: 720, fit: "fill", quality: new Quality({ bitrate: 2_500_000 }) },
      });
      await conversion.execute();
    }),
};

self.onmessage = async ({ data }: MessageEvent<{ floor: Floor; file: Blob }>) => {
  self.postMessage(await floors[data.floor](data.file));
};
