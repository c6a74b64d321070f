// This folder relays a history from one device of an account to another. It can open neither the archive nor its key.

import type { ReadyTransfer, TransferEnvelope } from "../../src/wire/transfer";
import type { Backend, Caller } from "../backend";
import { BACKUP_MAX_BYTES } from "../backups/backups";
import { id, nullable, object, positive } from "../core/checks";
import { refuse } from "../core/refusal";
import { randomHex } from "../core/secrets";
import { DAY_MS } from "../core/time";
import { keepBlobUntil, openDownload, openUpload, uploadedSize } from "../files/blobs";
import type { Parcel } from "../state/moreDevices";

/** Nothing acknowledges an import, so a history is simply kept for this long. Its receiver may be closed for weeks. */
export const PARCEL_LIFE_MS = 30 * DAY_MS;
/** An upload that is never announced leaves its file behind. */
const UNANNOUNCED_LIFE_MS = DAY_MS;

export const envelopeOrNull = nullable(object({ size: positive, iv: id, sha256: id, wrappedKey: id }));

/** The next sweep removes its file. */
function expire(backend: Backend, blobName: string | undefined): void {
  if (blobName) keepBlobUntil(backend, blobName, 0);
}

/** Every try gets a blob of its own, so that a download of the one before is not disturbed. */
export function openParcelUpload({ backend, account }: Caller, origin: string, parcel: Parcel, size: number) {
  if (size > BACKUP_MAX_BYTES) refuse("BACKUP_TOO_LARGE", { limit: BACKUP_MAX_BYTES });
  expire(backend, parcel.uploadName);
  const name = randomHex();
  parcel.uploadName = name;
  const blob = { name, size, expiresAt: backend.now() + UNANNOUNCED_LIFE_MS, historyOf: account.id };
  return { uploadUrl: openUpload(backend, origin, blob) };
}

export function announceParcel(backend: Backend, parcel: Parcel, envelope: TransferEnvelope | null): void {
  const { uploadName, content } = parcel;
  // The call is repeated when its answer was lost.
  if (envelope && content?.envelope.sha256 === envelope.sha256) return;
  if (envelope && (!uploadName || uploadedSize(backend, uploadName) !== envelope.size))
    refuse("INPUT_INVALID");

  expire(backend, content?.blobName);
  if (uploadName) keepBlobUntil(backend, uploadName, envelope ? backend.now() + PARCEL_LIFE_MS : 0);
  parcel.content = envelope && uploadName ? { blobName: uploadName, envelope } : null;
  parcel.uploadName = undefined;
}

export function readyTransfer(
  backend: Backend,
  origin: string,
  { content }: Parcel,
): ReadyTransfer | undefined {
  if (!content || uploadedSize(backend, content.blobName) === undefined) return undefined;
  return { ...content.envelope, downloadUrl: openDownload(backend, origin, content.blobName) };
}
