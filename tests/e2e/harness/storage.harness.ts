/*
 * Gives a test the platform's storage modules, together with probes that read the origin's files
 * and IndexedDB directly, past those modules. A test can so store something through a module and
 * then look for its plain text in what was really written. The platform is prepared by an await at
 * the top level, so whoever imports this gets the exports once that is done.
 */
import { blobAt, runFileJob } from "../../../src/platform/internal/files/largeFiles";
import { preparePlatform } from "../../../src/platform/start";

export * as credentials from "../../../src/platform/credentialStore";
export { openDatabase } from "../../../src/platform/database";
export { DiagLog } from "../../../src/platform/diagnosticsFiles";
export * as files from "../../../src/platform/files";
export { piecesOf } from "../../../src/platform/internal/files/pieces";
export * as keyValues from "../../../src/platform/keyValueStore";
export { MediaCrypto } from "../../../src/platform/mediaCrypto";
export { olmBuild } from "../../../src/platform/olm";
export { SessionKey } from "../../../src/platform/sessionKey";
export { testPlatform } from "../../../src/platform/testing";
export { transfer } from "../../../src/platform/transfers";
export { compressVideo } from "../../../src/platform/video";
export { blobAt };

await preparePlatform();

export const isInMemory = () => runFileJob("isInMemory", "/main/trial");

/**
 * Goes down into each folder as it is met and opens files one by one, as the caller asks for them.
 */
async function* filesBelow(folder: FileSystemDirectoryHandle): AsyncGenerator<File> {
  for await (const entry of folder.values()) {
    if (entry instanceof FileSystemDirectoryHandle) yield* filesBelow(entry);
    else if (entry instanceof FileSystemFileHandle) yield await entry.getFile();
  }
}

export async function bytesOnDisk(): Promise<number> {
  let bytes = 0;
  // This counts the origin's private file system; IndexedDB is not part of the sum.
  for await (const file of filesBelow(await navigator.storage.getDirectory())) bytes += file.size;
  return bytes;
}

/** Which of the texts stand in any file of the origin, read around the app. */
export async function findOnDisk(texts: string[]): Promise<string[]> {
  // Files are decoded as UTF-8 whatever they hold, so a text inside a binary file is found if its
  // bytes stand there unbroken. The answer keeps the order of the given texts.
  const contents: string[] = [];
  for await (const file of filesBelow(await navigator.storage.getDirectory()))
    contents.push(await file.text());
  return texts.filter((text) => contents.some((content) => content.includes(text)));
}

/** The same for every value in IndexedDB. */
export async function findInIndexedDb(texts: string[]): Promise<string[]> {
  const result = <T>(request: IDBRequest<T>) =>
    new Promise<T>((resolve) => request.addEventListener("success", () => resolve(request.result)));
  const contents: string[] = [];
  for (const { name = "" } of await indexedDB.databases()) {
    // Opened without a version, an existing database keeps the one it has, so no upgrade is set
    // off.
    const database = await result(indexedDB.open(name));
    for (const table of database.objectStoreNames) {
      for (const value of await result(database.transaction(table).objectStore(table).getAll())) {
        // Bytes are decoded first, because JSON would write them as numbers and no text would ever
        // match.
        contents.push(value instanceof Uint8Array ? new TextDecoder().decode(value) : JSON.stringify(value));
      }
    }
  }
  return texts.filter((text) => contents.some((content) => content.includes(text)));
}

/** The code with which the work fails, or "ok". */
export const outcomeOf = (work: Promise<unknown>): Promise<string> =>
  work.then(
    () => "ok",
    (error) => error.code,
  );
