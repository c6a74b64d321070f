import { quietly } from "../../foundation/async/quietly";
import { isRecord } from "../../foundation/json";
import type { Kept } from "../../foundation/keepValue";
import { accountItem, keepForAccount } from "../../session/account/keepForAccount";

// A tablet that was let in waits for the account's chats. It is noted until it has them, so that a restart of the phone
// does not leave it waiting.

export interface WaitingTablet {
  linkId: string;
  /** It stays the same for all codes that a tablet shows until it is linked. */
  publicKey: string;
}

export type WaitingTablets = Kept<WaitingTablet[]>;

/** An earlier version of the app noted a single one, without a list. */
const parseTablets = (stored: unknown): WaitingTablet[] =>
  [stored]
    .flat()
    .filter(isRecord)
    .map(({ linkId, publicKey }) => ({ linkId: String(linkId), publicKey: String(publicKey) }));

export const waitingTablets = keepForAccount(accountItem("owedLinkHistory"), parseTablets);

/** It never fails. */
export const noteWaitingTablet = (waiting: WaitingTablets, tablet: WaitingTablet) =>
  quietly(
    waiting.change((tablets) => [
      ...tablets.filter(({ publicKey }) => publicKey !== tablet.publicKey),
      tablet,
    ]),
  );

/** It never fails. */
export const forgetWaitingTablet = (waiting: WaitingTablets, linkId: string) =>
  quietly(waiting.change((tablets) => tablets.filter((tablet) => tablet.linkId !== linkId)));
