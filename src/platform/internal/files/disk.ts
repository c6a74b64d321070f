import { PlatformError } from "../../nativeModule";
import type { Bytes } from "../seal";

export interface Entry {
  size: number;
  modifiedAt: number;
  isDir: boolean;
}

export interface FileSource {
  size: number;
  read(start: number, end: number): Promise<Bytes>;
  blob(): Blob;
}

/** What the browser's and Node's file systems have in common, but for writing. All paths are resolved ones. */
export interface Disk {
  stat(path: string): Promise<Entry | undefined>;
  names(dir: string): Promise<string[]>;
  mkdir(path: string): Promise<void>;
  remove(path: string): Promise<void>;
  move(from: string, to: string): Promise<void>;
  read(path: string): Promise<FileSource>;
}

export const missing = (path: string) => new PlatformError("ENOENT", `ENOENT: ${path} does not exist`);

export const wrongKind = (path: string) =>
  new PlatformError("EINVAL", `EINVAL: ${path} mistakes a file for a folder, or a folder for a file`);
