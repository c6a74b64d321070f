import { isRecord, parseJson } from "../../foundation/json";
import { getItem, setItem } from "../../platform/keyValueStore";
import { createSerialQueue } from "../../platform/serialQueue";
import { accountStorageKeyFor } from "../../session/account/accountScope";
import type { Stay } from "../../session/account/stay";

// A tablet that was let in waits for the account's chats. It is noted until it has them, so that a restart of the phone
// does not leave it waiting.

export interface WaitingTablet {
  linkId: string;
  /** It stays the same for all codes that a tablet shows until it is linked. */
  publicKey: string;
}

const inTurn = createSerialQueue();
const keyOf = ({ userId }: Stay) => accountStorageKeyFor("owedLinkHistory", userId);

async function load(stay: Stay): Promise<WaitingTablet[]> {
  const stored = parseJson(await stay.within(() => getItem(keyOf(stay))));
  // An earlier version of the app noted a single one, without a list.
  return [stored]
    .flat()
    .filter(isRecord)
    .map(({ linkId, publicKey }) => ({ linkId: String(linkId), publicKey: String(publicKey) }));
}

const change = (stay: Stay, rule: (tablets: WaitingTablet[]) => WaitingTablet[]) =>
  inTurn(async () => setItem(keyOf(stay), JSON.stringify(rule(await load(stay))))).catch((error) =>
    console.warn("[link] заметка об ожидающем устройстве не сохранилась:", error),
  );

export const readWaitingTablets = (stay: Stay) => inTurn(() => load(stay));

/** It never fails. */
export const noteWaitingTablet = (stay: Stay, tablet: WaitingTablet) =>
  change(stay, (tablets) => [...tablets.filter(({ publicKey }) => publicKey !== tablet.publicKey), tablet]);

/** It never fails. */
export const forgetWaitingTablet = (stay: Stay, linkId: string) =>
  change(stay, (tablets) => tablets.filter((tablet) => tablet.linkId !== linkId));
