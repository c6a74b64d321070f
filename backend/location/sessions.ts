// This folder keeps who shares a live position in which conversation, and passes the sealed positions on.
import type { Backend } from "../backend";
import { isReadOnly, tellMembers } from "../chats/conversations";
import { describeCrash } from "../core/refusal";
import { SECOND_MS } from "../core/time";
import { liveSession } from "../sessions/devices";
import type { Account } from "../state/account";
import type { Conversation } from "../state/conversation";
import type { LiveSession, LiveShare } from "../state/liveSession";
import { appendUpdate } from "../updates/log";

/** A share ends early when its user may no longer write to the conversation, or its device is signed out. */
function isRunning(backend: Backend, conversation: Conversation, share: LiveShare): boolean {
  const account = backend.state.accounts.get(share.userId);
  const device = account?.devices.get(share.deviceId);
  if (!account || !device || !liveSession(device) || share.until <= backend.now()) return false;
  return conversation.members.has(account.id) && !conversation.closed && !isReadOnly(conversation, account);
}

export function announceSession(backend: Backend, { conversationId }: LiveSession): void {
  const conversation = backend.state.conversations.get(conversationId);
  if (conversation) tellMembers(backend, conversation, { type: "updateLiveLocation", conversationId });
}

export function endShares(backend: Backend, session: LiveSession, ended: readonly LiveShare[]): void {
  if (ended.length === 0) return;
  for (const { userId } of ended) session.shares.delete(userId);
  if (session.shares.size === 0) backend.state.liveSessions.delete(session.conversationId);
  announceSession(backend, session);
}

/** Ends the shares that are over, and gives the conversation's session if any of it is left. */
export function settleLiveSession(backend: Backend, conversationId: string): LiveSession | undefined {
  const { liveSessions, conversations } = backend.state;
  const session = liveSessions.get(conversationId);
  if (!session) return undefined;
  const conversation = conversations.get(conversationId);
  const isOver = (share: LiveShare) => !conversation || !isRunning(backend, conversation, share);
  endShares(backend, session, [...session.shares.values()].filter(isOver));
  return liveSessions.get(conversationId);
}

export function findLiveSession(backend: Backend, sessionId: string): LiveSession | undefined {
  const session = [...backend.state.liveSessions.values()].find(({ id }) => id === sessionId);
  return session && settleLiveSession(backend, session.conversationId);
}

/** A newcomer never gets the message that started the session, and learns of it only by this. */
export function tellOfLiveSession(backend: Backend, newcomer: Account, conversationId: string): void {
  if (!backend.state.liveSessions.has(conversationId)) return;
  appendUpdate(backend, newcomer, { type: "updateLiveLocation", conversationId });
}

/** Looks at the running sessions each second. Their deadlines are stored, so they hold across a restart. */
export function startLiveTimer(backend: Backend): () => void {
  const timer = setInterval(() => {
    try {
      for (const conversationId of backend.state.liveSessions.keys())
        settleLiveSession(backend, conversationId);
    } catch (error) {
      backend.log(`live location timer failed: ${describeCrash(error)}`);
    }
  }, SECOND_MS);
  return () => clearInterval(timer);
}
