import { ApiErrorCode, isApiError } from "../../foundation/errors/apiError";
import { type ApiTransport, apiTransport } from "../../session/transport/apiTransport";
import type { BackupState, NewBackupVersion, SavedBackup } from "../../wire/backup";
import { withBackupKeys } from "./keys/keysInForce";
import { savedBackupOf } from "./policy";

export function createBackupApi({ get, post }: ApiTransport) {
  return {
    getUploadUrl: (size: number) => post("/api/backup.getUploadUrl", { size }),
    saveBackup: (body: NewBackupVersion) => post("/api/backup.saveBackup", body),
    getBackup: () => get("/api/backup.getBackup"),
    getDownloadUrl: (backupId: string) => get("/api/backup.getDownloadUrl", { params: { backupId } }),
    unlock: (proof: string) => post("/api/backup.unlock", { proof }),
    deleteBackup: () => post("/api/backup.deleteBackup"),
  };
}

export const backupApi = createBackupApi(apiTransport);

export async function fetchBackupState(): Promise<BackupState> {
  return (await backupApi.getBackup()).data;
}

/** Gives null when there is none, also because the server keeps no files. */
export async function fetchSavedBackup(): Promise<SavedBackup | null> {
  try {
    return savedBackupOf(await fetchBackupState());
  } catch (error) {
    if (isApiError(error, ApiErrorCode.StorageUnconfigured)) return null;
    throw error;
  }
}

/**
 * Removes this version if it is the newest, and gives what is left. The server is not told which one it is to remove: on a
 * slow line, or after a lost answer, a second try would take the version that the user keeps.
 */
export function deleteBackup(backupId: string): Promise<BackupState> {
  return withBackupKeys(async () => {
    const saved = await fetchBackupState();
    const isNewest = savedBackupOf(saved)?.versions[0]?.backupId === backupId;
    return isNewest ? (await backupApi.deleteBackup()).data : saved;
  });
}
