import { PlatformError } from "../../nativeModule";
import type { SyncHandle } from "../storage/syncHandle";
import { at, fileAt } from "./opfsDisk";

export const syncHandleAt = (path: string): Promise<SyncHandle> =>
  at(path, async () => (await fileAt(path, true)).createSyncAccessHandle());

export type WriteAt = (bytes: Uint8Array, position: number) => void;

/**
 * Only a worker can write this way. It is several times as fast as a page's way, which older Safaris lack, but not
 * all-or-nothing.
 */
export async function writeDirectly<T>(
  path: string,
  work: (writeAt: WriteAt, size: number) => Promise<T>,
): Promise<T> {
  const handle = await syncHandleAt(path);
  try {
    return await work((bytes, position) => {
      if (handle.write(bytes, { at: position }) !== bytes.length) throw new PlatformError("ENOSPC");
    }, handle.getSize());
  } finally {
    handle.close();
  }
}
