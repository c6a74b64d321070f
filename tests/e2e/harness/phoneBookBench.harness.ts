// The whole app, with handles on the upload of the phone book and on the bare work that it is compared with.
import { phoneBookApi } from "../../../src/chats/phoneBook/phoneBookApi";
import { chunks } from "../../../src/foundation/lists";
import { useAppConfigStore } from "../../../src/session/config/appConfigStore";
import { launchApp } from "../../../src/shell/entry";

export { watchEventLoop } from "../../../bench/messaging/eventLoop";
export { syncPhoneBook } from "../../../src/chats/phoneBook/sync";

launchApp();

/** Parses the numbers and sends them, with nothing around it. */
export async function uploadBare(texts: string[]): Promise<void> {
  const { parsePhoneNumberFromString } = await import("../../../src/platform/phoneNumbers");
  const numbers = texts.flatMap((text) => {
    const parsed = parsePhoneNumberFromString(text, "US");
    return parsed?.isValid() ? [parsed.number] : [];
  });
  let hash: string | null = null;
  for (const batch of chunks(numbers, useAppConfigStore.getState().config.contactsSyncBatchSize)) {
    ({ importHash: hash } = (await phoneBookApi.importContacts(hash, batch)).data);
  }
  await phoneBookApi.confirmImport(hash ?? "");
}
