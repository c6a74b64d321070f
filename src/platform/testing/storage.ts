import type { Credential } from "../credentialStore";
import type * as files from "../files";
import { forgetFileLocks } from "../internal/database/fileLocks";
import { deleteMemoryDatabases } from "../internal/database/memoryChannel";
import { memoryTree, putInMemory } from "../internal/files/memoryDisk";
import { resolvePath } from "../internal/files/paths";
import { phoneMemory, wipePhoneMemory } from "../internal/phoneMemory";
import { isNode } from "../internal/runtime";
import { storageFaults } from "../internal/storage/faults";

export const storageControls = {
  kv: {
    dump: () => Object.fromEntries(phoneMemory<string>("keyValues")),
    /** Every call rejects with the error, until it is null again. */
    fail(error: Error | null) {
      storageFaults.keyValue = error;
    },
  },
  database: {
    /** While it is full, every statement that would change a row fails. This works in Node only. */
    setFull(isFull: boolean) {
      storageFaults.databaseFull = isFull;
    },
  },
  credentials: {
    get locked() {
      return storageFaults.credentialsLocked;
    },
    set locked(isLocked: boolean) {
      storageFaults.credentialsLocked = isLocked;
    },
    dump: () => Object.fromEntries(phoneMemory<Credential>("credentials")),
  },
  files: {
    put(path: string, content: string | Uint8Array, modifiedAt?: number) {
      const bytes = typeof content === "string" ? new TextEncoder().encode(content) : new Uint8Array(content);
      putInMemory(resolvePath(path), bytes, modifiedAt);
    },
    /** The paths of all files, sorted. */
    tree: () => [...memoryTree()].flatMap(([path, node]) => (node.bytes ? [path] : [])).sort(),
    /** Every call of that function rejects with the error, until it is null again. */
    fail(operation: keyof typeof files, error: Error | null) {
      if (error) storageFaults.files.set(operation, error);
      else storageFaults.files.delete(operation);
    },
  },
};

export function resetStorage(): void {
  storageFaults.keyValue = null;
  storageFaults.databaseFull = false;
  storageFaults.credentialsLocked = false;
  storageFaults.files.clear();
  // A browser test gets empty storage with its new context.
  if (!isNode) return;
  deleteMemoryDatabases();
  forgetFileLocks();
  wipePhoneMemory();
}
