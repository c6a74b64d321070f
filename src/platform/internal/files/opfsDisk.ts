/*
 * Keeps files in the browser's origin private file system behind the `Disk` interface. Each
 * operation runs inside `at`, which turns the browser's errors into the platform's. Folders are
 * reached by walking down from the root, and the handle at the end of a walk is remembered for
 * later file lookups.
 */
import { toPlatformError } from "../errors";
import { type Disk, missing, wrongKind } from "./disk";
import { nameOf, parentOf } from "./paths";

declare global {
  interface FileSystemFileHandle {
    move(folder: FileSystemDirectoryHandle, name: string): Promise<void>;
  }
}

const isNamed = (error: unknown, name: string) => error instanceof DOMException && error.name === name;

export async function at<T>(path: string, work: () => Promise<T>): Promise<T> {
  try {
    // Without this await a rejection would leave the function untranslated, past the catch.
    return await work();
  } catch (error) {
    if (isNamed(error, "NotFoundError")) throw missing(path);
    if (isNamed(error, "TypeMismatchError")) throw wrongKind(path);
    throw toPlatformError(error, "EIO");
  }
}

/** A handle stands for its path, so it stays right when its folder is deleted or made again. */
const knownFolders = new Map<string, FileSystemDirectoryHandle>();

async function folderAt(path: string, create = false): Promise<FileSystemDirectoryHandle> {
  let folder = await navigator.storage.getDirectory();
  // "/a/b" splits into "", "a" and "b", so the first part is dropped. An empty path leaves no
  // names and gives the root itself.
  for (const name of path.split("/").slice(1)) folder = await folder.getDirectoryHandle(name, { create });
  knownFolders.set(path, folder);
  return folder;
}

export async function fileAt(path: string, create = false): Promise<FileSystemFileHandle> {
  // Each step down a path is a round trip to the browser.
  const known = create ? undefined : knownFolders.get(parentOf(path));
  // With `create` the remembered handle is passed over, because only the walk makes the folders
  // that are missing.
  return (known ?? (await folderAt(parentOf(path), create))).getFileHandle(nameOf(path), { create });
}

async function find<T>(lookUp: Promise<T>): Promise<T | undefined> {
  try {
    return await lookUp;
  } catch (error) {
    if (isNamed(error, "NotFoundError") || isNamed(error, "TypeMismatchError")) return undefined;
    throw error;
  }
}

export const opfsDisk: Disk = {
  stat: (path) =>
    at(path, async () => {
      // A folder fails here with a type mismatch, which `find` turns into undefined, so the folder
      // lookup below gets its turn. If both find nothing, the result is undefined.
      const file = await find(fileAt(path).then((handle) => handle.getFile()));
      if (file) return { size: file.size, modifiedAt: file.lastModified, isDir: false };
      // The browser keeps no times for folders.
      return (await find(folderAt(path))) && { size: 0, modifiedAt: 0, isDir: true };
    }),
  names: (dir) =>
    at(dir, async () => {
      const names: string[] = [];
      for await (const name of (await folderAt(dir)).keys()) names.push(name);
      return names;
    }),
  mkdir: (path) => at(path, async () => void (await folderAt(path, true))),
  remove: (path) =>
    at(path, async () => (await folderAt(parentOf(path))).removeEntry(nameOf(path), { recursive: true })),
  // The source is looked up first, so a missing one fails before any target folder is made. Errors
  // name `from`, even those of the target.
  move: (from, to) =>
    at(from, async () => (await fileAt(from)).move(await folderAt(parentOf(to), true), nameOf(to))),
  read: (path) =>
    at(path, async () => {
      const file = await (await fileAt(path)).getFile();
      return {
        size: file.size,
        // This runs after the outer `at` has returned, so it needs one of its own to have its
        // errors translated.
        read: (start, end) =>
          at(path, async () => new Uint8Array(await file.slice(start, end).arrayBuffer())),
        blob: () => file,
      };
    }),
};
