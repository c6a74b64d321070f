/*
 * Tells the people in a user's direct chats about a security event on that user's account, by an
 * update in their logs and, for a compromised account, a push as well. Other chats are dropped
 * before the audience is worked out, so people who share only a group with the user hear nothing
 * from here.
 */
import type { Update } from "../../src/wire/updates";
import type { Backend } from "../backend";
import { audienceOf } from "../chats/audience";
import { conversationsOf } from "../chats/conversations";
import { iso } from "../core/time";
import { pushToAccount } from "../push/pushes";
import type { Account } from "../state/account";
import { appendUpdate } from "../updates/log";

type Risk = Omit<Extract<Update, { type: "updatePeerSecurity" }>, "type" | "userId" | "at">;

/** Warns those who write to this user that somebody else may be reading. */
export function announcePeerSecurity(backend: Backend, account: Account, risk: Risk): void {
  const userId = account.id;
  const directChats = conversationsOf(backend, account).filter(({ type }) => type === "direct");
  for (const peer of audienceOf(backend, account, directChats)) {
    // The user may be part of the audience, and the warning is meant for the other side.
    if (peer.id === userId) continue;
    appendUpdate(backend, peer, { type: "updatePeerSecurity", userId, at: iso(backend.now()), ...risk });
    if (risk.event === "accountCompromised")
      pushToAccount(backend, peer, { type: "peer_compromised", userId });
  }
}
