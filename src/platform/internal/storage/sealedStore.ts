import { PlatformError } from "../../nativeModule";
import { createSerialQueue } from "../../serialQueue";
import { type Bytes, seal, unseal } from "../seal";
import type { RecordStore } from "./indexedDbStore";
import { recordStore } from "./recordStore";

const KEY_NAME = "key";

/** A store whose values lie encrypted under a key that scripts can use but never read. */
export function sealedStore<T>(name: string, openStore = recordStore): RecordStore<T> {
  const values = openStore<Bytes>(name);
  const keys = openStore<CryptoKey>(`${name}-key`);
  // Sealing takes its time, and a removal must not overtake the write that was asked for before it.
  const inTurn = createSerialQueue();

  async function makeKey(): Promise<CryptoKey> {
    const key = await crypto.subtle.generateKey({ name: "AES-GCM", length: 256 }, false, [
      "encrypt",
      "decrypt",
    ]);
    await keys.set([[KEY_NAME, key]]);
    return key;
  }

  async function open(sealed: Bytes): Promise<T> {
    const [key] = await keys.get([KEY_NAME]);
    if (!key) throw new PlatformError("STORAGE", `the key of "${name}" is gone`);
    return JSON.parse(new TextDecoder().decode(await unseal(key, sealed)));
  }

  return {
    get: (names) =>
      inTurn(async () => Promise.all((await values.get(names)).map((sealed) => sealed && open(sealed)))),
    set: (pairs) =>
      inTurn(async () => {
        // The key is not kept in memory: the user can clear the site's data while the app runs, and what was
        // then sealed under the lost key would never open again.
        const key = (await keys.get([KEY_NAME]))[0] ?? (await makeKey());
        const sealed = pairs.map(
          async ([name, value]) =>
            [name, await seal(key, new TextEncoder().encode(JSON.stringify(value)))] as const,
        );
        await values.set(await Promise.all(sealed));
      }),
    remove: (names) => inTurn(() => values.remove(names)),
    keys: () => inTurn(() => values.keys()),
  };
}
