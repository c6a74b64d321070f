import { ringTimeoutMs } from "../accounts/configuration";
import type { Backend, Caller } from "../backend";
import { hasTryLeft } from "../core/flood";
import { refuse } from "../core/refusal";
import { iso, SECOND_MS } from "../core/time";
import { pushToAccount, withdrawPushes } from "../push/pushes";
import type { Conversation, Member } from "../state/conversation";
import type { GroupCall, Invite } from "../state/groupCall";
import { appendUpdate } from "../updates/log";

/** Whoever is no member, is in the call or is being rung already costs no ring. */
export function membersToRing(call: GroupCall, group: Conversation, userIds: Iterable<string>): Member[] {
  const members = [...new Set(userIds)]
    .filter((userId) => !call.participants.has(userId) && call.invites.get(userId)?.state !== "ringing")
    .flatMap((userId) => group.members.get(userId) ?? []);
  if (call.ringUsed + members.length > call.ringMax) refuse("GROUP_CALL_RING_LIMIT", { limit: call.ringMax });
  return members;
}

export function ring(
  { backend, account: inviter }: Caller,
  call: GroupCall,
  group: Conversation,
  members: Member[],
): void {
  const now = backend.now();
  const ringsUntil = now + ringTimeoutMs(backend);
  const about = { callId: call.id, conversationId: group.id, inviterId: inviter.id };
  call.ringUsed += members.length;

  for (const { userId, muteUntil } of members) {
    call.invites.set(userId, { state: "ringing", ringsUntil });
    const account = backend.state.accounts.get(userId);
    // To a blocked inviter, and to one who rings again and again, it looks like a ring that nobody answers.
    if (!account || account.blocked.has(inviter.id)) continue;
    if (!hasTryLeft(backend, "groupCallRing", `${inviter.id}:${userId}`)) continue;
    appendUpdate(backend, account, { type: "updateGroupCallInvite", ...about, expiresAt: iso(ringsUntil) });
    pushToAccount(backend, account, {
      type: "group_call_incoming",
      ...about,
      title: group.title ?? "",
      expiresAt: String(Math.floor(ringsUntil / SECOND_MS)),
      silent: muteUntil && Date.parse(muteUntil) > now ? "1" : undefined,
    });
  }
}

/** Stops the ring on all of the user's devices. An invite that does not ring is left as it is. */
export function stopRinging(
  backend: Backend,
  call: GroupCall,
  userId: string,
  outcome: Exclude<Invite["state"], "ringing">,
): void {
  const invite = call.invites.get(userId);
  if (invite?.state !== "ringing") return;
  invite.state = outcome;
  const account = backend.state.accounts.get(userId);
  if (!account) return;
  withdrawPushes(backend, account, "group_call_incoming", call.id);
  appendUpdate(backend, account, { type: "updateGroupCallInviteDiscarded", callId: call.id });
  pushToAccount(backend, account, { type: "group_call_invite_cancelled", callId: call.id });
}
