// This folder keeps the bytes that users upload: pictures, chat media and archives. Whoever needs a blob makes
// up its name, hands out addresses for it and says how long it lives. An address is a ticket for one transfer.

import type { Backend } from "../backend";
import { digest, randomToken } from "../core/secrets";
import { HOUR_MS, MINUTE_MS } from "../core/time";
import type { StoredBlob } from "../state/files";

const UPLOAD_TICKET_LIFE_MS = HOUR_MS;
const DOWNLOAD_TICKET_LIFE_MS = 10 * MINUTE_MS;

/** The address takes exactly `size` bytes. An earlier address for the same name is void from now on. */
export function openUpload(
  backend: Backend,
  origin: string,
  { name, size, ...keeping }: StoredBlob & { name: string; size: number },
): string {
  const { state, now } = backend;
  const ticket = randomToken();
  voidUploads(backend, name);
  state.blobs.set(name, { ...state.blobs.get(name), ...keeping });
  state.uploadTickets.set(digest(ticket), { name, size, expiresAt: now() + UPLOAD_TICKET_LIFE_MS });
  return `${origin}/blob/${ticket}`;
}

export function openDownload({ state, now }: Backend, origin: string, name: string): string {
  const ticket = randomToken();
  state.downloadTickets.set(digest(ticket), { name, expiresAt: now() + DOWNLOAD_TICKET_LIFE_MS });
  return `${origin}/blob/${ticket}`;
}

/** Undefined for a blob that has not arrived, has expired or was removed. */
export function uploadedSize({ state, now }: Backend, name: string): number | undefined {
  const { size, expiresAt = Number.POSITIVE_INFINITY } = state.blobs.get(name) ?? {};
  return expiresAt > now() ? size : undefined;
}

/** Without a time the blob is kept until it is removed. */
export function keepBlobUntil({ state }: Backend, name: string, expiresAt: number | undefined): void {
  const blob = state.blobs.get(name);
  if (blob) blob.expiresAt = expiresAt;
}

export async function copyBlob(backend: Backend, from: string, to: string, expiresAt: number): Promise<void> {
  const size = uploadedSize(backend, from);
  await backend.blobs.copy(from, to);
  backend.state.blobs.set(to, { size, expiresAt });
}

/** The blob is out of reach at once. Should its file not go, the next sweep tries again. */
export async function removeBlob(backend: Backend, name: string): Promise<void> {
  voidUploads(backend, name);
  keepBlobUntil(backend, name, 0);
  await backend.blobs.remove(name);
  backend.state.blobs.delete(name);
}

export async function dropExpiredBlobs(backend: Backend): Promise<void> {
  for (const [name, { expiresAt }] of backend.state.blobs) {
    if (expiresAt !== undefined && expiresAt <= backend.now()) await removeBlob(backend, name);
  }
}

function voidUploads({ state }: Backend, name: string): void {
  for (const [token, ticket] of state.uploadTickets)
    if (ticket.name === name) state.uploadTickets.delete(token);
}
