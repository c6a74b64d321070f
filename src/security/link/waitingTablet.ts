import { quietly } from "../../foundation/async/quietly";
import { isRecord, parseJson } from "../../foundation/json";
import { createSerialQueue } from "../../platform/serialQueue";
import { getAccountItem, setAccountItem } from "../../session/account/accountScope";

// A tablet that was let in waits for the account's chats. It is noted until it has them, so that a restart of the phone
// does not leave it waiting.

export interface WaitingTablet {
  linkId: string;
  /** It stays the same for all codes that a tablet shows until it is linked. */
  publicKey: string;
}

const inTurn = createSerialQueue();

async function load(): Promise<WaitingTablet[]> {
  const stored = parseJson(await getAccountItem("owedLinkHistory"));
  // An earlier version of the app noted a single one, without a list.
  return [stored]
    .flat()
    .filter(isRecord)
    .map(({ linkId, publicKey }) => ({ linkId: String(linkId), publicKey: String(publicKey) }));
}

const change = (rule: (tablets: WaitingTablet[]) => WaitingTablet[]) =>
  quietly(inTurn(async () => setAccountItem("owedLinkHistory", JSON.stringify(rule(await load())))));

export const readWaitingTablets = () => inTurn(load);

export const noteWaitingTablet = (tablet: WaitingTablet) =>
  change((tablets) => [...tablets.filter(({ publicKey }) => publicKey !== tablet.publicKey), tablet]);

export const forgetWaitingTablet = (linkId: string) =>
  change((tablets) => tablets.filter((tablet) => tablet.linkId !== linkId));
