import type { PrimarySwitch } from "../../../wire/account";
import { nothingLater, type ReadableStore, unchanging } from "./defaults";

/** Undefined or null when no history came. */
export type MovedHistory = { messages: number } | null | undefined;

/** Linked devices and the change of the primary phone. */
export interface SecurityPorts {
  /** On a linked device: waits for the history that the primary phone sends. */
  takeLinkTransfer(userId: string): Promise<MovedHistory>;
  /** On a new primary phone: imports the history of the previous one. */
  takeTransferIfAny(userId: string): Promise<MovedHistory>;
  primarySwitchStore: ReadableStore<{ state: PrimarySwitch | null }>;
  refreshPrimarySwitch(): Promise<void>;
}

export const quietSecurity: SecurityPorts = {
  takeLinkTransfer: nothingLater,
  takeTransferIfAny: nothingLater,
  primarySwitchStore: unchanging({ state: null }),
  refreshPrimarySwitch: nothingLater,
};
