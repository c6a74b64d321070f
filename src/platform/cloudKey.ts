import { defineNativeModule } from "./internal/nativeModules";
import { keptInProcess } from "./internal/phoneMemory";
import { isNode } from "./internal/runtime";
import { indexedDbStore } from "./internal/storage/indexedDbStore";
import { memoryStore } from "./internal/storage/recordStore";
import { sealedStore } from "./internal/storage/sealedStore";

/** Keeps one key for each user, in storage that the platform's account carries to the user's next phone. */
export interface CloudKeyModule {
  isAvailable(): Promise<boolean>;
  isEndToEndEncrypted(): Promise<boolean>;
  read(userId: string): Promise<string | null>;
  write(userId: string, key: string): Promise<void>;
}

/** The name has no profile in it, so every profile of a browser, and every phone of a test, sees the same keys. */
const STORE_NAME = "cloud-keys";

/** A browser's keys reach no other device. */
export const cloudKeyStaysInBrowser = !isNode;

const keys = isNode
  ? memoryStore(() => keptInProcess(STORE_NAME, () => new Map<string, string>()), STORE_NAME)
  : sealedStore<string>(STORE_NAME, indexedDbStore);

export const CloudKey = defineNativeModule<CloudKeyModule>("CloudKey", {
  isAvailable: async () => true,
  isEndToEndEncrypted: async () => true,
  read: async (userId) => (await keys.get([userId]))[0] ?? null,
  // Two profiles that write their first key at once would each make a key to seal the store with.
  write: (userId, key) => alone(() => keys.set([[userId, key]])),
});

async function alone(work: () => Promise<void>): Promise<void> {
  await (isNode ? work() : navigator.locks.request(STORE_NAME, work));
}
