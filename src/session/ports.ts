import type { UserCard } from "../wire/records";

/** A plain sign-out keeps what is on disk, so that the same account finds its history again. */
export interface ClearOptions {
  keepDisk: boolean;
}

/** A sign-in needs these actions of the folders above. */
export interface SignInSteps {
  /** Also ends a sign-out and begins a wipe. Must not reject. */
  closeDb(): Promise<void>;
  /** Contacts drop their encryption sessions with a device that leaves the account. */
  retireEncryptionSessions(accountId: string): Promise<void>;
  /** The account may have got a new one on another phone. */
  doubtRecoveryKey(accountId: string): Promise<void>;
  /** Shows the steps that follow a fresh sign-in as pending, before they run. */
  markBootstrapStarting(userId: string): void;
  startBootstrap(userId: string): void;
  rememberAvatar(userId: string, avatarId: string | null): void;
  rememberUsers(cards: readonly UserCard[]): void;
}

/** `account/signOut.ts` runs these steps in this order, while the account is still the active one. */
export interface SignOutSteps {
  clearGroupCalls(): void;
  resetLiveLocation(options: { notifyServer: boolean }): Promise<void>;
  leaveAccountCalls(options: ClearOptions): Promise<void>;
  withdrawNotifications(): Promise<void>;
  resetDeviceLock(): void;
  clearChats(options: ClearOptions): Promise<void>;
}

/** `account/accountWipe.ts` runs these steps in this order, when no account is active any more. */
export interface WipeSteps {
  deleteDbFor(accountId: string): Promise<void>;
  removeAccountMedia(accountId: string): Promise<void>;
  clearUnsentFiles(): Promise<void>;
  wipeEncryptionKeys(accountId: string): Promise<void>;
  clearAvatarDiskCache(): Promise<void>;
  clearMoodVideoCache(): Promise<void>;
  clearLocationSnapshots(): Promise<void>;
}

export type SessionPorts = SignInSteps & SignOutSteps & WipeSteps;

const nothing = () => undefined;
const nothingLater = async () => undefined;

export const sessionPorts: SessionPorts = {
  closeDb: nothingLater,
  retireEncryptionSessions: nothingLater,
  doubtRecoveryKey: nothingLater,
  markBootstrapStarting: nothing,
  startBootstrap: nothing,
  rememberAvatar: nothing,
  rememberUsers: nothing,

  clearGroupCalls: nothing,
  resetLiveLocation: nothingLater,
  leaveAccountCalls: nothingLater,
  withdrawNotifications: nothingLater,
  resetDeviceLock: nothing,
  clearChats: nothingLater,

  deleteDbFor: nothingLater,
  removeAccountMedia: nothingLater,
  clearUnsentFiles: nothingLater,
  wipeEncryptionKeys: nothingLater,
  clearAvatarDiskCache: nothingLater,
  clearMoodVideoCache: nothingLater,
  clearLocationSnapshots: nothingLater,
};

export function bindSessionPorts(ports: Partial<SessionPorts>): void {
  Object.assign(sessionPorts, ports);
}
