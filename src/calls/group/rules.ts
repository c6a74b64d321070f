// This folder holds group calls: what the device knows of them, invites, and the screen of a running call.

import { serverClock } from "../../session/serverClock";
import { ApiErrorCode } from "../../wire/errors";
import type { GroupCallState } from "../../wire/phone";
import type { GroupCallSummary } from "./groupCallSnapshot";

export const PING_INTERVAL_MS = 60_000;
/** How long an invite rings that names no end. */
export const DEFAULT_INVITE_MS = 60_000;
const DEFAULT_RING_MAX = 8;

export type BubbleView =
  | { state: "unknown" }
  | { state: "live"; userIds: readonly string[] }
  | { state: "ended"; durationSec: number; participantsCount: number };

export function bubbleView(summary: GroupCallSummary | undefined): BubbleView {
  if (!summary) return { state: "unknown" };
  if (summary.kind === "active") return { state: "live", userIds: summary.participants };
  const durationSec = Math.max(0, Math.floor(summary.durationSec));
  return { state: "ended", durationSec, participantsCount: summary.participantsCount };
}

export interface StartSheetOptions {
  ringAll: "nobody" | "enabled" | "overLimit";
  pickMax: number;
}

export function startSheetOptions(group: { othersCount: number; ringMax?: number }): StartSheetOptions {
  const { othersCount, ringMax = DEFAULT_RING_MAX } = group;
  if (othersCount === 0) return { ringAll: "nobody", pickMax: 0 };
  return {
    ringAll: othersCount <= ringMax ? "enabled" : "overLimit",
    pickMax: Math.min(ringMax, othersCount),
  };
}

export function toggleInviteSelection(selection: string[], userId: string, limit: number): string[] {
  if (selection.includes(userId)) return selection.filter((id) => id !== userId);
  return selection.length < limit ? [...selection, userId] : selection;
}

export function incomingPresentation(invite: { silent: boolean; inOtherCall: boolean }) {
  if (invite.inOtherCall) return "inCallBanner";
  return invite.silent ? "quiet" : "fullScreen";
}

/** `expiresAt` is in Unix seconds, by the server's clock. */
export function inviteBannerTtlMs(expiresAt: number | undefined, now = serverClock.now()): number {
  return expiresAt ? Math.max(0, expiresAt * 1000 - now) : DEFAULT_INVITE_MS;
}

export function inviteCandidates(group: {
  memberIds: readonly string[];
  inCallIds: ReadonlySet<string>;
  ringingIds: ReadonlySet<string>;
}): string[] {
  return group.memberIds.filter((id) => !group.inCallIds.has(id) && !group.ringingIds.has(id));
}

/** The conversation no longer names the call. That may be mere lag, so only the server's word ends it. */
export function liveDisappearVerdict(
  outcome: { state: GroupCallState } | { errorCode: string | undefined },
): "leave" | "stay" {
  const isOver =
    "state" in outcome
      ? outcome.state.type === "groupCallDiscarded"
      : outcome.errorCode === ApiErrorCode.GroupCallNotFound ||
        outcome.errorCode === ApiErrorCode.GroupCallEnded;
  return isOver ? "leave" : "stay";
}

export function pingReaction(
  errorCode: string | undefined,
): "rejoin" | "leave" | "removed" | "replaced" | "retry" {
  switch (errorCode) {
    case ApiErrorCode.GroupCallNotJoined:
      return "rejoin";
    case ApiErrorCode.GroupCallEnded:
    case ApiErrorCode.GroupCallNotFound:
      return "leave";
    case ApiErrorCode.ChatNotParticipant:
      return "removed";
    case ApiErrorCode.GroupCallDeviceReplaced:
      return "replaced";
    default:
      return "retry";
  }
}

export function ringLeft(ringMax: number, ringUsed: number): number {
  return Math.max(0, ringMax - ringUsed);
}

/** `tick` counts the moderator's requests. A microphone that is still connecting cannot be muted yet. */
export function shouldApplyMute(mute: { tick: number; applied: number; connecting: boolean }): boolean {
  return mute.tick > mute.applied && !mute.connecting;
}
