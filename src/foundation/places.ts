import { getCredential, setCredential } from "../platform/credentialStore";
import { getItem, setItem } from "../platform/keyValueStore";
import type { Place } from "./keepValue";

/** For what belongs to the device, whoever is signed in. */
export const deviceItem = (key: string): Place => ({
  name: key,
  read: () => getItem(key),
  write: (text) => setItem(key, text),
});

/** For secrets. */
export const sealedItem = (service: string): Place => ({
  name: service,
  read: async () => (await getCredential(service))?.password ?? null,
  write: (text) => setCredential(service, "kept", text),
});
