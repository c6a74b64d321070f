import { quietly } from "../../foundation/async/quietly";
import { isRecord, parseJson } from "../../foundation/json";
import { getAccountItem, removeAccountItem, setAccountItem } from "../../session/account/accountScope";

// A tablet that was let in waits for the account's chats. It is noted until it has them, so that a restart of the phone
// does not leave it waiting.

export interface WaitingTablet {
  linkId: string;
  publicKey: string;
}

export async function readWaitingTablet(): Promise<WaitingTablet | undefined> {
  const stored = parseJson(await getAccountItem("owedLinkHistory"));
  if (!isRecord(stored)) return undefined;
  const { linkId, publicKey } = stored;
  return typeof linkId === "string" && typeof publicKey === "string" ? { linkId, publicKey } : undefined;
}

export async function noteWaitingTablet(tablet: WaitingTablet): Promise<void> {
  await quietly(setAccountItem("owedLinkHistory", JSON.stringify(tablet)));
}

export async function forgetWaitingTablet(linkId: string): Promise<void> {
  const waiting = await readWaitingTablet();
  if (waiting?.linkId === linkId) await removeAccountItem("owedLinkHistory");
}
