import type { Page } from "@playwright/test";

export interface StoredEntry {
  path: string;
  isFolder: boolean;
  size: number;
  /** The file's beginning, of as many bytes as were asked for. */
  head: string;
}

/** A page of whichever library drives the browser. */
interface AnyPage {
  evaluate(work: (headBytes: number) => Promise<StoredEntry[]>, headBytes: number): Promise<StoredEntry[]>;
}

/** All files and folders that the browser keeps for the app's origin, whoever wrote them. */
export function storedFiles(page: AnyPage, headBytes = 0): Promise<StoredEntry[]> {
  return page.evaluate(async (headBytes) => {
    async function walk(handle: FileSystemHandle, path: string): Promise<StoredEntry[]> {
      if (handle instanceof FileSystemFileHandle) {
        const file = await handle.getFile();
        const head = await file.slice(0, headBytes).text();
        return [{ path, isFolder: false, size: file.size, head }];
      }
      const entries = [{ path, isFolder: true, size: 0, head: "" }];
      for await (const [name, child] of handle as FileSystemDirectoryHandle)
        entries.push(...(await walk(child, `${path}/${name}`)));
      return entries;
    }
    for (;;) {
      try {
        return await walk(await navigator.storage.getDirectory(), "");
      } catch (error) {
        // A file that is deleted or rewritten under the walk makes it start over, so that none is passed by.
        if (!(error instanceof DOMException && /^Not(Found|Readable)Error$/.test(error.name))) throw error;
      }
    }
  }, headBytes);
}

/** The paths of the phone's files below one of its folders, such as "Caches" or "Documents/chat-media". */
export async function filesOnPhone(page: Page, folder: string): Promise<string[]> {
  return (await storedFiles(page))
    .filter(({ path, isFolder }) => !isFolder && path.startsWith(`/main/${folder}/`))
    .map(({ path }) => path)
    .sort();
}

/** Without the previews. */
export async function mediaOnPhone(page: Page): Promise<string[]> {
  return (await filesOnPhone(page, "Documents/chat-media")).filter((path) => !path.includes("/thumbs/"));
}

export async function readOnPhone(page: Page, path: string): Promise<Buffer> {
  const address = await page.evaluate(async (names) => {
    let folder = await navigator.storage.getDirectory();
    for (const name of names.slice(1, -1)) folder = await folder.getDirectoryHandle(name);
    const reader = new FileReader();
    reader.readAsDataURL(await (await folder.getFileHandle(names.at(-1)!)).getFile());
    return new Promise<string>((resolve) =>
      reader.addEventListener("load", () => resolve(String(reader.result))),
    );
  }, path.split("/"));
  return Buffer.from(address.slice(address.indexOf(",") + 1), "base64");
}
