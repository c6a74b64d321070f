/*
 * Keeps a file system in one flat map from full path to node, where folders are entries of their
 * own. Each disk operation, and the append at the end, does its work inside `run`, through which a
 * test can have it fail. The helpers above `run` look nodes up and throw for absent paths or
 * mistaken kinds, and writing a file first makes the folders it lies in.
 */
import { now } from "../../clock";
import { PlatformError } from "../../nativeModule";
import { unlessFailing } from "../failures";
import { whileAlive } from "../lifetime";
import { nodeRequire } from "../node";
import { phoneMemory } from "../phoneMemory";
import type { Bytes } from "../seal";
import { type Disk, missing, wrongKind } from "./disk";
import { cacheDir, documentDir, nameOf, parentOf, rootDir } from "./paths";

/** A node without bytes is a folder. */
interface Node {
  bytes?: Bytes;
  modifiedAt: number;
}

export function memoryTree(): Map<string, Node> {
  const tree = phoneMemory<Node>("files");
  if (tree.size === 0)
    for (const dir of [rootDir, documentDir, cacheDir]) tree.set(dir, { modifiedAt: now() });
  return tree;
}

function makeFolder(path: string): void {
  const node = memoryTree().get(path);
  if (node?.bytes) throw wrongKind(path);
  // The climb through the parents stops at the first folder that exists, or at the empty path,
  // which gets no node.
  if (node || path === "") return;
  makeFolder(parentOf(path));
  memoryTree().set(path, { modifiedAt: now() });
}

function nodeAt(path: string): Node {
  const node = memoryTree().get(path);
  if (!node) throw missing(path);
  return node;
}

function bytesAt(path: string): Bytes {
  const { bytes } = nodeAt(path);
  if (!bytes) throw wrongKind(path);
  return bytes;
}

export function putInMemory(path: string, bytes: Bytes, modifiedAt = now()): void {
  const node = memoryTree().get(path);
  // A file is replaced whole, but a folder never gives way to a file.
  if (node && !node.bytes) throw wrongKind(path);
  makeFolder(parentOf(path));
  memoryTree().set(path, { bytes, modifiedAt });
}

/**
 * The slash keeps siblings out: `/a/b` lies below `/a`, `/ab` does not.
 */
const pathsBelow = (dir: string) => [...memoryTree().keys()].filter((path) => path.startsWith(`${dir}/`));

const run = <Answer>(operation: string, path: string, work: () => Answer) =>
  whileAlive(() =>
    unlessFailing(`files ${operation} ${path}`, work, () => {
      // This also stands in for a lost answer, so after an "unanswered" move the caller sees EIO
      // though the file has moved.
      throw new PlatformError("EIO", `EIO: failed to ${operation} ${path}`);
    }),
  );

export const memoryDisk: Disk = {
  stat: (path) =>
    run("stat", path, () => {
      const node = memoryTree().get(path);
      return node && { size: node.bytes?.length ?? 0, modifiedAt: node.modifiedAt, isDir: !node.bytes };
    }),
  names: (dir) =>
    run("list", dir, () => {
      if (nodeAt(dir).bytes) throw wrongKind(dir);
      return pathsBelow(dir)
        .filter((path) => parentOf(path) === dir)
        .map(nameOf);
    }),
  mkdir: (path) => run("make", path, () => makeFolder(path)),
  remove: (path) =>
    run("remove", path, () => {
      // Called for its throw alone: removing an absent path fails with ENOENT.
      nodeAt(path);
      for (const doomed of [path, ...pathsBelow(path)]) memoryTree().delete(doomed);
    }),
  move: (from, to) =>
    run("move", to, () => {
      putInMemory(to, bytesAt(from), nodeAt(from).modifiedAt);
      // Moved onto itself, a file would otherwise be deleted right after it was put.
      if (from !== to) memoryTree().delete(from);
    }),
  read: (path) =>
    run("read", path, () => {
      const bytes = bytesAt(path);
      return {
        size: bytes.length,
        read: async (start, end) => bytes.slice(start, end),
        // The Blob of a test's DOM has no byte stream.
        blob: () => new (nodeRequire()("node:buffer").Blob)([bytes]),
      };
    }),
};

export async function appendInMemory(
  path: string,
  pieces: Iterable<Bytes> | AsyncIterable<Bytes>,
): Promise<void> {
  // The pieces are gathered before anything is written, so a source that fails midway leaves the
  // file as it was. Each is copied because its producer may release it afterwards, as
  // `decryptPieces` does.
  const added: Bytes[] = [];
  for await (const piece of pieces) added.push(piece.slice());
  await run("write", path, () => {
    const before = memoryTree().has(path) ? [bytesAt(path)] : [];
    putInMemory(path, new Uint8Array(Buffer.concat([...before, ...added])));
  });
}
