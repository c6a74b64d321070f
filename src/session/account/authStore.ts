// This folder knows who is signed in, and makes every call to the server in their name. This store is its
// centre: it restores the session at the start, takes a new one at a sign-in and ends it at a sign-out.

import { bestEffort } from "../../foundation/async/bestEffort";
import { getStatus } from "../../foundation/errors/apiError";
import { create } from "../../platform/store";
import type { DeviceRole, FullUser, UserCard } from "../../wire/records";
import { devicesApi } from "../device/devicesApi";
import { ensureSessionKeyBound, renewSessionKey } from "../device/sessionKey";
import { sessionPorts } from "../ports";
import { registerAnew, resetPushRegistration } from "../push/pushRegistration";
import { untilStored } from "../transport/untilStored";
import { ensureAccountScope, setActiveAccount } from "./accountScope";
import { forgetOwedWipe, readOwedWipe } from "./accountWipe";
import { type AuthUser, authUserFromFull, publicFieldsOf } from "./authUser";
import { forgetOwedSignOut, isSignOutOwed, readOwedSignOuts, tellOwedSignOut } from "./owedSignOut";
import { type SignOutOptions, signOut, whenSignedOut } from "./signOut";
import type { SessionEndReason } from "./stage";
import { beginStay, resumeStay } from "./stay";
import { loadSessionFromDisk, storeDeviceRole, storeSession, storeUser } from "./storedSession";

export interface SignInOptions {
  /** The session comes from linking this device to an existing account. */
  linked?: boolean;
  deviceRole?: DeviceRole;
}

export interface AuthState {
  user: AuthUser | null;
  /**
   * This is the token from the sign-in or the start. Refreshes do not update it: calls read theirs from
   * storage.
   */
  accessToken: string | null;
  linked: boolean;
  deviceRole: DeviceRole | null;
  /** The PIN offer has been put off or declined, and is left out during this run of the app. */
  pinSetupPostponed: boolean;
  /** The stored session has been looked for, whatever was found. */
  isInitialized: boolean;
  /** The reason is kept after the sign-out, so that the sign-in screen can say why the session ended. */
  sessionEndReason: SessionEndReason | null;

  initialize(): Promise<void>;
  /** Background tasks call this, since they may run before `initialize` or without it. */
  ensureUserLoaded(): Promise<void>;
  /** Resolves when the device is registered with the server, or has turned out to be unknown to it. */
  setAuth(user: FullUser, accessToken: string, refreshToken: string, options?: SignInOptions): Promise<void>;
  clearAuth(options?: SignOutOptions): Promise<void>;
  applyDeviceRole(role: DeviceRole): void;
  updateUser(user: FullUser): void;
  applyUserCard(card: UserCard): void;
  markPinSet(): void;
  postponePinSetup(): void;
}

const SIGNED_OUT = {
  user: null,
  accessToken: null,
  linked: false,
  deviceRole: null,
  pinSetupPostponed: false,
};

export function shouldStartBootstrap(previous: AuthUser | null): boolean {
  return previous === null;
}

export function bindSessionKeyIfNeeded(): Promise<void> {
  return ensureSessionKeyBound(devicesApi.bindSessionKey);
}

/** A sign-out that the server has not heard of can be told only with the old key, which serves the new session too. */
async function bindNewSession(): Promise<void> {
  if (await renewSessionKey({ keepsOld: await isSignOutOwed() })) await bindSessionKeyIfNeeded();
}

export const useAuthStore = create<AuthState>()((set, get) => {
  async function restoreSession(): Promise<void> {
    try {
      const session = await loadSessionFromDisk();
      if (!session || get().user) return;
      resumeStay(session.user.id);
      set(session);
      sessionPorts.rememberAvatar(session.user.id, session.user.avatarId);
    } catch (error) {
      console.warn("[auth] сессия с диска не поднялась:", error);
    }
  }

  /** The app may have been closed in the middle of a sign-out, or before the server had heard of it. */
  async function finishSignOut(): Promise<void> {
    const toWipe = await readOwedWipe();
    const toTell = await readOwedSignOuts();
    for (const accountId of toTell) void tellOwedSignOut(accountId);
    const activeId = await ensureAccountScope();
    const cutOff = toTell.find((accountId) => accountId === activeId);
    if (!toWipe && !cutOff) return;
    await signOut(
      { userId: toWipe ?? cutOff, forget: () => set(SIGNED_OUT) },
      { notifyServer: false, wipeData: Boolean(toWipe) },
    ).catch((error) => console.warn("[auth] прерванный выход не завершился:", error));
  }

  function replaceUser(user: AuthUser, failure = "[auth] профиль не сохранился:"): void {
    bestEffort(storeUser(user), failure);
    set({ user });
  }

  async function registerDevice(accessToken: string): Promise<void> {
    try {
      await registerAnew();
    } catch (error) {
      // A changed phone number brings the user a new session, to which a refusal of the old one says nothing.
      if (getStatus(error) !== 404 || get().accessToken !== accessToken) {
        return console.warn("setAuth: upsertPushRegistration failed", error);
      }
      console.warn("setAuth: устройство не найдено, очищаю сессию");
      await get().clearAuth({ notifyServer: false });
    }
  }

  return {
    ...SIGNED_OUT,
    isInitialized: false,
    sessionEndReason: null,

    async initialize() {
      await finishSignOut();
      await restoreSession();
      set({ isInitialized: true });
      if (get().user) void bindSessionKeyIfNeeded();
    },

    async ensureUserLoaded() {
      if (!get().user) await restoreSession();
    },

    async setAuth(fullUser, accessToken, refreshToken, options = {}) {
      if (!refreshToken) throw new Error("auth.authorization без refreshToken");
      // The sign-in screen shows before a sign-out has finished, and the last steps of that would hit the new
      // account.
      await whenSignedOut();
      set({ sessionEndReason: null });
      resetPushRegistration();

      const held = get();
      const isFresh = shouldStartBootstrap(held.user);
      const user = authUserFromFull(fullUser, held.user);
      const deviceRole = options.deviceRole ?? (isFresh ? null : held.deviceRole);
      const session = { user, accessToken, linked: options.linked ?? false, deviceRole };
      const runsBootstrap = isFresh && deviceRole !== "pending";

      await untilStored(async () => {
        await sessionPorts.closeDb();
        // A note that its wipe could not remove would end this session at the next start.
        await forgetOwedWipe();
        await forgetOwedSignOut(user.id);
        await sessionPorts.retireEncryptionSessions(user.id);
        // Another phone has the account now.
        if (deviceRole === "pending") await sessionPorts.doubtRecoveryKey(user.id);
        await setActiveAccount(user.id);
        beginStay(user.id);
        await storeSession(session, refreshToken);
      });
      void bindNewSession();

      // Marked first, so that no frame shows the main screens without the bootstrap's overlay.
      if (runsBootstrap) sessionPorts.markBootstrapStarting(user.id);
      set(session);
      sessionPorts.rememberAvatar(user.id, user.avatarId);
      if (runsBootstrap) sessionPorts.startBootstrap(user.id);
      await registerDevice(accessToken);
    },

    clearAuth: (options) => signOut({ userId: get().user?.id, forget: () => set(SIGNED_OUT) }, options),

    applyDeviceRole(role) {
      const { user, deviceRole: previous } = get();
      if (!user || role === previous) return;
      bestEffort(storeDeviceRole(role), "[auth] роль устройства не записалась:");
      console.log(`[auth] роль устройства: ${previous ?? "—"} → ${role}`);

      const wasApproved = previous === "pending";
      if (wasApproved) sessionPorts.markBootstrapStarting(user.id);
      set({ deviceRole: role });
      if (wasApproved) sessionPorts.startBootstrap(user.id);
    },

    updateUser(fullUser) {
      const held = get().user;
      // An answer that arrives after a sign-out must not sign its user in again.
      if (held?.id !== fullUser.user.id) return;
      const user = authUserFromFull(fullUser, held);
      replaceUser(user);
      sessionPorts.rememberAvatar(user.id, user.avatarId);
    },

    applyUserCard(card) {
      sessionPorts.rememberUsers([card]);
      const { user } = get();
      if (user?.id === card.id) replaceUser({ ...user, ...publicFieldsOf(card) });
    },

    markPinSet() {
      const { user } = get();
      if (user?.pinRequired) {
        replaceUser({ ...user, pinRequired: false }, "[auth] профиль после setPin не сохранился:");
      }
      set({ pinSetupPostponed: false });
    },

    postponePinSetup: () => set({ pinSetupPostponed: true }),
  };
});
