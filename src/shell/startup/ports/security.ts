import type { PrimarySwitch } from "../../../wire/account";
import { nothing, nothingLater, type ReadableStore, unchanging } from "./defaults";

/** Undefined or null when no history came. */
export type MovedHistory = { messages: number } | null | undefined;

/** Backups, linked devices, the account PIN and the change of the primary phone. */
export interface SecurityPorts {
  setUpDeviceLock(): void;
  hydrateBackup(userId: string): Promise<void>;
  maybeAutoBackup(userId: string): Promise<void>;
  checkRestoreOffer(userId: string): Promise<boolean>;
  /** On a linked device: waits for the history that the primary phone sends. */
  takeLinkTransfer(userId: string): Promise<MovedHistory>;
  /** On a new primary phone: imports the history of the previous one. */
  takeTransferIfAny(userId: string): Promise<MovedHistory>;
  pinOfferPostponed(): Promise<boolean>;
  primarySwitchStore: ReadableStore<{ state: PrimarySwitch | null }>;
  refreshPrimarySwitch(): Promise<void>;
}

export const quietSecurity: SecurityPorts = {
  setUpDeviceLock: nothing,
  hydrateBackup: nothingLater,
  maybeAutoBackup: nothingLater,
  checkRestoreOffer: async () => false,
  takeLinkTransfer: nothingLater,
  takeTransferIfAny: nothingLater,
  pinOfferPostponed: async () => false,
  primarySwitchStore: unchanging({ state: null }),
  refreshPrimarySwitch: nothingLater,
};
