import type { Page } from "@playwright/test";
import { shownNotifications } from "./notifications";
import { storedFiles } from "./phoneFiles";

/** One thing that the browser keeps for the app's origin, such as "file /main/Logs/today.log". */
export interface StoredItem {
  name: string;
  content: string;
}

/** Enough to find a text in, and the name of a database in its slot of the pool. */
const READ_BYTES = 1_000_000;

/** The pool's files have random names and outlive their databases. Each begins with a head that names its tenant. */
const POOL_HEAD_BYTES = 4096;

async function readFiles(page: Page): Promise<StoredItem[]> {
  return (await storedFiles(page, READ_BYTES)).flatMap(({ path, isFolder, size, head }) => {
    if (isFolder) return { name: `folder ${path}/`, content: "" };
    if (!path.includes("/.sqlite/")) return { name: `file ${path}`, content: head };
    const [tenant] = head.split("\0", 1);
    return tenant || size > POOL_HEAD_BYTES ? { name: `database ${tenant || path}`, content: head } : [];
  });
}

function readRecords(page: Page): Promise<StoredItem[]> {
  return page.evaluate(async () => {
    const resultOf = <Result>(request: IDBRequest<Result>) =>
      new Promise<Result>((resolve, reject) => {
        request.onsuccess = () => resolve(request.result);
        request.onerror = () => reject(request.error);
      });
    const items: StoredItem[] = [];
    for (const { name = "" } of await indexedDB.databases()) {
      const database = await resultOf(indexedDB.open(name));
      for (const tableName of database.objectStoreNames) {
        const table = database.transaction(tableName).objectStore(tableName);
        const [keys, values] = await Promise.all([resultOf(table.getAllKeys()), resultOf(table.getAll())]);
        items.push(
          ...keys.map((key, at) => ({ name: `record ${name} ${key}`, content: JSON.stringify(values[at]) })),
        );
      }
      database.close();
    }
    return items;
  });
}

function readSmallStores(page: Page): Promise<StoredItem[]> {
  return page.evaluate(async () => {
    const items: StoredItem[] = [];
    for (const [store, entries] of Object.entries({ localStorage, sessionStorage }))
      for (const [key, content] of Object.entries(entries)) items.push({ name: `${store} ${key}`, content });
    for (const name of await caches.keys())
      for (const { url } of await (await caches.open(name)).keys())
        items.push({ name: `cache ${name} ${url}`, content: "" });
    return items;
  });
}

/** Asks the browser itself, so that it also finds what the app has lost track of. */
export async function storedInBrowser(page: Page): Promise<StoredItem[]> {
  const cookies = await page.context().cookies();
  const notifications = await shownNotifications(page);
  return [
    ...(await readFiles(page)),
    ...(await readRecords(page)),
    ...(await readSmallStores(page)),
    ...cookies.map(({ name, value }) => ({ name: `cookie ${name}`, content: value })),
    ...notifications.map(({ tag, title, body }) => ({
      name: `notification ${tag}`,
      content: `${title} ${body}`,
    })),
  ];
}

const setting = (keys: string) => new RegExp(`^record main:keyValues (${keys})$`);

/** All that a wipe may leave. Whatever is stored anew has to be wiped, or to be entered here with its reason. */
const OUTLIVES_A_WIPE = [
  // These belong to the device, whoever signs in on it.
  /^record main:ids device$/,
  /^record main:credentials com\.dozezer\.deviceid$/,
  /^record (main:credentials|main:sealedItems|cloud-keys)-key key$/,
  /^localStorage look:main$/,
  setting("app\\.language|themeMode|themePalette|chatWallpaper|groupCallLayout|diag\\.enabled"),
  setting("media\\.(saveToGallery|voiceRate)|emoji\\.(recent|tones)\\.v1"),
  setting("phoneBookSyncEnabled|contactsDisclosure\\.state|localMigrations|app\\.update\\.softShownAt"),
  /^file \/main\/Logs\/[\d-]+\.log$/,
  // The server tells these to everybody alike.
  setting("appConfig|appServerConfig|avatarProviders|endpoint:\\w+|langpack\\.\\w+|stickers\\.(packs|files)"),
  /^(file|folder) \/main\/Documents\/stickers\//,
  // The keys of the backups open nothing on the phone, and without them the next sign-in could not restore.
  /^record main:credentials com\.dozezer\.backup\.(ck|recovery|pin)\.[\w-]+$/,
  /^record cloud-keys [\w-]+$/,
  // A history may still wait at the server for this phone, and only this key opens it.
  /^record main:(keyValues primarySwitch\.pending|credentials com\.dozezer\.transfer)\.[\w-]+$/,
  // The database's library tries out the browser on this empty file.
  /^file \/\.opfs-sahpool-sync-check-\w+$/,
  // A folder that all accounts share tells nothing. Those within it are named after accounts and chats.
  /^folder \/(main\/((\.sqlite|Logs|Documents|Caches)\/([\w.-]+\/)?)?)?$/,
];

/** The names of all that has no leave to stay, or that holds one of the secrets. */
export function leftOverAfterWipe(stored: readonly StoredItem[], secrets: readonly string[]): string[] {
  return stored.flatMap(({ name, content }) => {
    const found = secrets.filter((secret) => content.includes(secret));
    if (found.length > 0) return `${name} holds ${found.join(", ")}`;
    return OUTLIVES_A_WIPE.some((pattern) => pattern.test(name)) ? [] : name;
  });
}
