import { fromBase64, toBase64 } from "./base64";
import { disk } from "./internal/files/access";
import { missing } from "./internal/files/disk";
import { blobAt, makeFile, runFileJob, saveBlob, textAppender } from "./internal/files/largeFiles";
import { nameOf, resolvePath } from "./internal/files/paths";
import { storageFaults } from "./internal/storage/faults";

// Every path is absolute and may have "file://" in front. One that does not exist fails with "ENOENT",
// one outside the app's own folder with "EINVAL".

export { cacheDir, documentDir } from "./internal/files/paths";

export interface FileInfo {
  name: string;
  path: string;
  size: number;
  modifiedAt: number;
  isDir: boolean;
}

export interface TextWriter {
  write(text: string): Promise<void>;
  close(): Promise<void>;
}

function pathFor(operation: string, path: string): string {
  const fault = storageFaults.files.get(operation);
  if (fault) throw fault;
  return resolvePath(path);
}

async function describe(path: string): Promise<FileInfo | undefined> {
  const entry = await disk.stat(path);
  return entry && { name: nameOf(path), path, ...entry };
}

async function readWhole(path: string): Promise<Uint8Array<ArrayBuffer>> {
  const source = await disk.read(path);
  return source.read(0, source.size);
}

/** The file gets all of the bytes, or stays as it was. */
async function writeWhole(path: string, given: Uint8Array): Promise<void> {
  const bytes = new Uint8Array(given);
  await makeFile(path, (to) => runFileJob("append", { bytes, to }, { transfer: [bytes.buffer] }));
}

export async function exists(path: string): Promise<boolean> {
  return (await disk.stat(pathFor("exists", path))) !== undefined;
}

export async function isDir(path: string): Promise<boolean> {
  return (await disk.stat(pathFor("isDir", path)))?.isDir ?? false;
}

export async function stat(path: string): Promise<FileInfo> {
  const info = await describe(pathFor("stat", path));
  if (!info) throw missing(path);
  return info;
}

export async function list(dir: string): Promise<FileInfo[]> {
  const path = pathFor("list", dir);
  const names = (await disk.names(path)).sort();
  const infos = await Promise.all(names.map((name) => describe(`${path}/${name}`)));
  return infos.filter((info) => info !== undefined);
}

/** With the folders above it; one that exists is fine. */
export async function mkdir(path: string): Promise<void> {
  await disk.mkdir(pathFor("mkdir", path));
}

/** A file, or a folder with everything in it. */
export async function unlink(path: string): Promise<void> {
  await disk.remove(pathFor("unlink", path));
}

export async function copy(from: string, to: string): Promise<void> {
  await saveBlob(await blobAt(pathFor("copy", from)), to);
}

/** Files only; replaces the target. */
export async function move(from: string, to: string): Promise<void> {
  await disk.move(pathFor("move", from), resolvePath(to));
}

export async function readText(path: string): Promise<string> {
  return new TextDecoder().decode(await readWhole(pathFor("readText", path)));
}

export async function readBytes(path: string): Promise<Uint8Array<ArrayBuffer>> {
  return readWhole(pathFor("readBytes", path));
}

export async function readBase64(path: string): Promise<string> {
  return toBase64(await readWhole(pathFor("readBase64", path)));
}

export async function writeText(path: string, text: string): Promise<void> {
  await writeWhole(pathFor("writeText", path), new TextEncoder().encode(text));
}

export async function writeBytes(path: string, bytes: Uint8Array): Promise<void> {
  await writeWhole(pathFor("writeBytes", path), bytes);
}

export async function writeBase64(path: string, base64: string): Promise<void> {
  await writeWhole(pathFor("writeBase64", path), fromBase64(base64));
}

/** The file holds the text once `close` has resolved. */
export async function openTextWriter(path: string): Promise<TextWriter> {
  const target = pathFor("openTextWriter", path);
  await writeWhole(target, new Uint8Array());
  return textAppender(target);
}

/** Reads no further than the caller has asked, and never cuts a character. */
export async function* readTextChunks(path: string, bufferSize: number): AsyncIterable<string> {
  const source = await disk.read(pathFor("readTextChunks", path));
  const decoder = new TextDecoder();
  for (let start = 0; start < source.size; start += bufferSize) {
    const text = decoder.decode(await source.read(start, start + bufferSize), { stream: true });
    if (text) yield text;
  }
  const rest = decoder.decode();
  if (rest) yield rest;
}

/** An address from which an element of the page can load the file. */
export async function fileUrl(path: string): Promise<{ url: string; release(): void }> {
  const url = URL.createObjectURL((await disk.read(pathFor("fileUrl", path))).blob());
  return { url, release: () => URL.revokeObjectURL(url) };
}
