import { isNode } from "./internal/runtime";
import { recordStore } from "./internal/storage/recordStore";
import { sealedStore } from "./internal/storage/sealedStore";

// Encrypted on the disk like a credential, but readable while the phone is locked too: a call may ring then.
const items = (isNode ? recordStore : sealedStore)<string>("sealedItems");

export async function getSealedItem(key: string): Promise<string | null> {
  const [text] = await items.get([key]);
  return text ?? null;
}

export async function setSealedItem(key: string, text: string): Promise<void> {
  await items.set([[key, text]]);
}

export async function removeSealedItem(key: string): Promise<void> {
  await items.remove([key]);
}
