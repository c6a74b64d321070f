/*
 * Answers the requests about an account's backup, checking each input and then handing the work to
 * the backup modules. Each handler except the plain read passes its caller through onPrimary
 * first, so a linked device is refused before any work starts. Saving and deleting answer with the
 * same state that the read gives, taken afresh after the change.
 */
import type { BackupMethods } from "../../src/wire/backup";
import { currentPin } from "../accounts/pin";
import type { Caller } from "../backend";
import {
  backupState,
  deleteNewestBackup,
  openBackupDownload,
  openBackupUpload,
  saveBackup,
} from "../backups/backups";
import { releasePinSecret } from "../backups/pinSecret";
import { flag, id, nothing, object, optional, positive } from "../core/checks";
import { refuse } from "../core/refusal";
import type { Service } from "./method";

/** A linked device may see that there is a backup, and no more. */
function onPrimary(caller: Caller): Caller {
  // Hands the caller back, so the check can stand right where the caller is passed on.
  return caller.session.role === "primary" ? caller : refuse("BACKUP_PRIMARY_ONLY");
}

export const backupMethods: Service<keyof BackupMethods> = {
  "backup.getBackup": {
    verb: "GET",
    input: nothing,
    run: ({ backend, account }) => backupState(backend, account),
  },
  "backup.getUploadUrl": {
    verb: "POST",
    input: object({ size: positive }),
    run: (call, { size }) => openBackupUpload(onPrimary(call), call.origin, size),
  },
  "backup.saveBackup": {
    verb: "POST",
    input: object({
      backupId: id,
      size: positive,
      formatVersion: positive,
      iv: id,
      sha256: id,
      wrappedByCloud: id,
      wrappedByRecovery: id,
      wrappedRecoveryKey: id,
      rotateRecoveryKey: optional(flag),
    }),
    async run(caller, version) {
      // Awaited, so that the state below is read only once the save is done; a failed save rejects
      // the request instead.
      await saveBackup(onPrimary(caller), version);
      return backupState(caller.backend, caller.account);
    },
  },
  "backup.getDownloadUrl": {
    verb: "GET",
    input: object({ backupId: id }),
    run: (call, { backupId }) => openBackupDownload(onPrimary(call), call.origin, backupId),
  },
  "backup.unlock": {
    verb: "POST",
    input: object({ proof: id }),
    run(caller, { proof }) {
      const { backend, account } = onPrimary(caller);
      // A reset of the PIN that has come due takes the secret with it.
      currentPin(backend, account);
      // currentPin is called for its effect and its result is dropped, so it has to stay ahead of
      // this line.
      return { secret: releasePinSecret(account, proof) };
    },
  },
  "backup.deleteBackup": {
    verb: "POST",
    input: nothing,
    async run(caller) {
      await deleteNewestBackup(onPrimary(caller));
      return backupState(caller.backend, caller.account);
    },
  },
};
