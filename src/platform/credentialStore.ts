import { messageOf } from "./internal/errors";
import { isNode } from "./internal/runtime";
import { storageFaults } from "./internal/storage/faults";
import { recordStore } from "./internal/storage/recordStore";
import { sealedStore } from "./internal/storage/sealedStore";
import { PlatformError } from "./nativeModule";

export interface Credential {
  username: string;
  password: string;
}

const credentials = (isNode ? recordStore : sealedStore)<Credential>("credentials");

function store() {
  if (storageFaults.credentialsLocked) throw new PlatformError("LOCKED", "the device is locked");
  return credentials;
}

/**
 * Null means that there is no entry, and callers act on it by signing out or making a new identity.
 * So a read that fails, for whatever reason, rejects with "LOCKED".
 */
export async function getCredential(service: string): Promise<Credential | null> {
  try {
    const [credential] = await store().get([service]);
    return credential ? { ...credential } : null;
  } catch (error) {
    throw new PlatformError("LOCKED", messageOf(error));
  }
}

export async function setCredential(service: string, username: string, password: string): Promise<void> {
  await store().set([[service, { username, password }]]);
}

export async function removeCredential(service: string): Promise<void> {
  await store().remove([service]);
}
