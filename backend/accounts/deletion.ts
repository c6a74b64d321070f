import type { Backend, Caller } from "../backend";
import { deleteAllBackups } from "../backups/backups";
import { announceCard } from "../chats/audience";
import { leaveAllGroups } from "../chats/groups";
import { forgetPhoneBook } from "../contacts/phoneBook";
import { endAllRelations } from "../contacts/relations";
import { removeBlob } from "../files/blobs";
import { setKeys } from "../messaging/identityKeys";
import { forgetReportsBy } from "../moderation/reports";
import { erasePurchases } from "../payments/products";
import { erasePhoneNumber } from "../phoneChecks/numbers";
import { signedInDevices } from "../sessions/devices";
import { revokeSession } from "../sessions/lifecycle";
import type { Account } from "../state/account";
import { restartLog } from "../updates/log";

/**
 * The record stays, without anything that tells whose it was, because the chats of others still name its id.
 * A feature that keeps more about a user adds its own step here.
 */
export async function deleteAccount(caller: Caller): Promise<void> {
  const { backend, account } = caller;
  erasePhoneNumber(backend, account);
  erasePurchases(backend, account);
  eraseIdentity(backend, account);
  // Those who know the user are told while the contacts and chats still say who they are.
  announceCard(backend, account);
  leaveAllGroups(caller);
  endAllRelations(backend, account);
  forgetPhoneBook(backend, account);
  forgetReportsBy(backend, account);
  account.notices = undefined;
  eraseDevices(backend, account);
  restartLog(backend, account);
  account.log.lasting = undefined;
  await Promise.all([deleteAllBackups(backend, account), deleteUploads(backend, account)]);
}

function eraseIdentity({ state }: Backend, account: Account): void {
  state.userNames.delete(account.userName.toLowerCase());
  if (account.email) state.emails.delete(account.email);
  for (const [key, ownerId] of state.identities) if (ownerId === account.id) state.identities.delete(key);
  for (const [key, { email }] of state.challenges) if (email === account.email) state.challenges.delete(key);
  Object.assign(account, {
    isDeleted: true,
    userName: "",
    displayName: "",
    email: null,
    avatarId: null,
    about: undefined,
    moodPhotos: undefined,
    mood: undefined,
    role: "User",
    password: undefined,
    pin: undefined,
    knownHardware: undefined,
    lastOnlineAt: undefined,
    privacy: { lastSeen: "nobody" },
  } satisfies Partial<Account>);
}

function eraseDevices(backend: Backend, account: Account): void {
  // The primary phone goes last: its end would take the others along with a reason that wipes nothing.
  const devices = signedInDevices(account);
  const others = devices.filter(({ session }) => session?.role !== "primary");
  for (const device of [...others, ...devices]) revokeSession(backend, device, "account_deleted");

  for (const [id, { userId }] of backend.state.links)
    if (userId === account.id) backend.state.links.delete(id);
  for (const device of account.devices.values()) {
    setKeys(backend, device);
    device.switchRequest = undefined;
    device.queue.clear();
    if (!device.session) continue;
    // A phone that was replaced earlier may still hold the history, and learns of the deletion at its next call.
    device.session.revoked = { reason: "account_deleted" };
    device.session.registration = undefined;
  }
}

async function deleteUploads(backend: Backend, { id }: Account): Promise<void> {
  const { blobs, chatMedia } = backend.state;
  const own = [...blobs]
    .filter(([, { pictureOf, historyOf }]) => (pictureOf ?? historyOf) === id)
    .map(([name]) => name);
  const media = [...chatMedia.values()].filter(({ ownerId }) => ownerId === id);
  // The members are not told: what they have downloaded stays theirs, as the messages do.
  for (const item of media) item.deleted = true;
  await Promise.all([...own, ...media.map((item) => item.id)].map((name) => removeBlob(backend, name)));
}
