import { withDeadline } from "../../foundation/async/withDeadline";
import { removeSessionKey } from "../device/sessionKey";
import { forgetRememberedPin } from "../pin/rememberedPin";
import { type ClearOptions, sessionPorts as steps } from "../ports";
import { resetPushRegistration } from "../push/pushRegistration";
import { deletePushTokens } from "../push/pushToken";
import { clearHttpCache } from "../transport/httpCache";
import { removeRefreshToken } from "../transport/tokenStorage";
import { clearActiveAccount, ensureAccountScope } from "./accountScope";
import { noteOwedWipe, wipeAccountData } from "./accountWipe";
import { isSignOutOwed, noteOwedSignOut, tellOwedSignOut } from "./owedSignOut";
import { endStay } from "./stay";
import { removeStoredSession } from "./storedSession";

/** A server that is slower than this hears of the sign-out while the user goes on. */
const SERVER_PATIENCE_MS = 2000;

export interface SignOutOptions {
  /** False when the server has ended the session itself. True by default. */
  notifyServer?: boolean;
  /** Also removes the account's history, media and keys from the device. */
  wipeData?: boolean;
}

/** The session as the auth store holds it in memory. */
interface HeldSession {
  userId: string | undefined;
  forget(): void;
}

interface SignOutRun {
  wipe: boolean;
  /** The run has chosen between wiping and closing; a wipe asked for later has to follow it. */
  wipeDecided: boolean;
  userId?: string | null;
}

let running: { run: SignOutRun; done: Promise<void> } | undefined;
/** This settles when the last sign-out, and the wipe that may follow it, have finished. */
let lastWork: Promise<unknown> = Promise.resolve();

const logFailure = (line: string) => (error: unknown) => console.warn(line, error);

/** This step comes first, because the server is told with the tokens that the next step removes. */
async function stopActivities(userId: string | null, notifyServer: boolean): Promise<void> {
  steps.clearGroupCalls();
  const sharingStopped = steps
    .resetLiveLocation({ notifyServer })
    .catch(logFailure("clearAuth: resetLiveLocationOnLogout failed"));
  // Then it only tidies up on the device, for which the account must still be set.
  if (!notifyServer) return sharingStopped;
  if (!userId) return;
  await noteOwedSignOut(userId);
  await withDeadline(
    sharingStopped.then(() => tellOwedSignOut(userId)),
    SERVER_PATIENCE_MS,
    undefined,
  );
}

async function removeCredentials(): Promise<void> {
  await removeRefreshToken().catch(logFailure("clearAuth: resetGenericPassword failed"));
  // With this key alone can the tokens be renewed, if the server hears of the sign-out only much later.
  if (!(await isSignOutOwed())) await removeSessionKey();
  await removeStoredSession();
  clearHttpCache();
  resetPushRegistration();
}

/** The stores reach their items and tables through the active account, so it must still be set. */
async function clearAccountStores(options: ClearOptions): Promise<void> {
  // One that the storage has failed must not keep the rest, or the wipe that follows, from being done.
  await steps.leaveAccountCalls(options).catch(logFailure("clearAuth: leaveAccountCalls failed"));
  await steps.withdrawNotifications().catch(logFailure("clearAuth: withdrawNotifications failed"));
  steps.resetDeviceLock();
  forgetRememberedPin();
  await steps.clearChats(options).catch(logFailure("clearAuth: useChatStore.clear failed"));
}

async function runCascade(run: SignOutRun, session: HeldSession, notifyServer: boolean): Promise<void> {
  run.userId = session.userId ?? (await ensureAccountScope());
  // First, because a slow server leaves much time to close the app.
  if (run.wipe && run.userId) await noteOwedWipe(run.userId);
  await stopActivities(run.userId, notifyServer);
  await removeCredentials();
  endStay();
  session.forget();
  await clearAccountStores({ keepDisk: !run.wipe });
  await clearActiveAccount();

  run.wipeDecided = true;
  await (run.wipe && run.userId ? wipeAccountData(run.userId) : steps.closeDb());
  deletePushTokens();
}

function addWipe(run: SignOutRun, done: Promise<void>): Promise<void> {
  run.wipe = true;
  const { wipeDecided, userId } = run;
  if (userId) void noteOwedWipe(userId);
  return wipeDecided && userId ? done.then(() => wipeAccountData(userId)) : done;
}

/** One sign-out runs at a time. A second request joins it, and can still turn it into a wiping one. */
export function signOut(session: HeldSession, options: SignOutOptions = {}): Promise<void> {
  const { notifyServer = true, wipeData = false } = options;
  if (!running) {
    const run: SignOutRun = { wipe: wipeData, wipeDecided: false };
    const done = runCascade(run, session, notifyServer).finally(() => {
      running = undefined;
    });
    running = { run, done };
  } else if (wipeData && !running.run.wipe) {
    running.done = addWipe(running.run, running.done);
  }
  lastWork = Promise.allSettled([lastWork, running.done]).then(() => undefined);
  return running.done;
}

export const isSigningOut = () => running !== undefined;

/** Never rejects. */
export const whenSignedOut = () => lastWork;
