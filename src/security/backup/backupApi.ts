import { ApiErrorCode, isApiError } from "../../foundation/errors/apiError";
import { type ApiTransport, apiTransport } from "../../session/transport/apiTransport";
import type { BackupState, NewBackupVersion, SavedBackup } from "../../wire/backup";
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

/** Removes the newest version, and gives what is left. */
export async function deleteBackup(): Promise<BackupState> {
  return (await backupApi.deleteBackup()).data;
}
