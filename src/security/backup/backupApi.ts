import { type ApiTransport, apiTransport } from "../../session/transport/apiTransport";
import type { BackupState, NewBackupVersion } from "../../wire/backup";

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

/** Removes the newest version, and gives what is left. */
export async function deleteBackup(): Promise<BackupState> {
  return (await backupApi.deleteBackup()).data;
}
