import type { UserStatus } from "../../src/wire/users";
import { accountOf } from "../accounts/accounts";
import type { Backend } from "../backend";
import { iso } from "../core/time";
import type { HubConnection } from "../hub/connection";
import type { Account } from "../state/account";

export const connectionsOf = ({ connections }: Backend, account: Account): HubConnection[] =>
  [...account.devices.values()].flatMap((device) => connections.get(device) ?? []);

const sharesPresence = (account: Account) => account.privacy.lastSeen === "contacts";

/** A user who hides their own presence sees nobody else's. */
export function statusOf(backend: Backend, userId: string, viewer: Account): UserStatus {
  const account = backend.state.accounts.get(userId);
  if (!account) return { type: "userStatusEmpty" };
  const isShown = viewer.contacts.has(userId) && sharesPresence(account) && sharesPresence(viewer);
  if (!isShown && account !== viewer) return { type: "userStatusRecently" };
  if (connectionsOf(backend, account).length > 0) return { type: "userStatusOnline" };
  if (account.lastOnlineAt === undefined) return { type: "userStatusEmpty" };
  return { type: "userStatusOffline", wasOnline: iso(account.lastOnlineAt) };
}

/** The connections that watch the user. What they are told is for contacts only. */
export function watchersOf(
  backend: Backend,
  { id, contacts }: Account,
  mayHear: (contact: Account) => boolean = () => true,
): HubConnection[] {
  return [...contacts.keys()]
    .map((contactId) => accountOf(backend, contactId))
    .filter(mayHear)
    .flatMap((contact) => connectionsOf(backend, contact))
    .filter(({ watchedUserId }) => watchedUserId === id);
}

function tellWatchers(backend: Backend, account: Account): void {
  for (const watcher of watchersOf(backend, account, sharesPresence))
    watcher.emit("realtimeEvent", { type: "userPresenceChanged", userId: account.id });
}

/** The account's first connection has opened, or its last one has closed. */
export function notePresenceChange(backend: Backend, account: Account): void {
  account.lastOnlineAt = backend.now();
  // Even an event without content would reveal when a hidden user came or went.
  if (sharesPresence(account)) tellWatchers(backend, account);
}

export function setPrivacy(backend: Backend, account: Account, privacy: Account["privacy"]): void {
  if (privacy.lastSeen === account.privacy.lastSeen) return;
  account.privacy = privacy;
  tellWatchers(backend, account);
}
