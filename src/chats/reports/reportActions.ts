// This folder reports a user, a group or messages to the moderators. Reported messages travel in clear, with
// the franking by which the server tells that their sender really sent them.

import { useChatStore } from "../../chatdata/chatData";
import type { ChatMessage, MessageRef } from "../../chatdata/model/message";
import { now as currentTime } from "../../platform/clock";
import { uuid } from "../../platform/random";
import { useAuthStore } from "../../session/account/authStore";
import { myUserId } from "../../session/account/myUserId";
import type { DeviceRole } from "../../wire/records";
import { REPORT_COMMENT_MAX, type ReportedPeer, type ReportReason } from "../../wire/reports";
import { contactActions } from "../actions/contactActions";
import { buildReportEvidence } from "./evidence";
import { type ReportsApi, reportsApi } from "./reportsApi";

/**
 * The fields are set after the base constructor has run, so `new ReportNotPrimaryError()` needs no
 * arguments and still carries its name and text.
 */
export class ReportNotPrimaryError extends Error {
  override name = "ReportNotPrimaryError";
  override message = "Жаловаться можно только с основного телефона";
}

export class NothingToReportError extends Error {
  override name = "NothingToReportError";
  override message = "Нечего приложить к жалобе";
}

export interface ReportResult {
  reportId: string;
  /** The user whom the dialog should offer to block next. */
  offerBlock: string | null;
}

export interface ChosenMessages {
  conversationId: string;
  selected: readonly ChatMessage[];
  thread: readonly ChatMessage[];
}

export interface ReportActionsPorts {
  api: ReportsApi;
  canReportHere(): boolean;
  newRandomId(): string;
  myUserId(): string;
  isBlocked(userId: string): boolean;
  block(userId: string): Promise<void>;
  /**
   * `targets` are the reported messages of other people; neither the context nor the user's own
   * messages are among them.
   */
  markReported(conversationId: string, targets: readonly MessageRef[], reportedAt: number): Promise<void>;
  now?(): number;
}

export type ReportActions = ReturnType<typeof createReportActions>;

/** A report hands messages to a moderator, and that is for the owner of the primary phone to decide. */
export function canReportFromDevice(deviceRole: DeviceRole | null, linked: boolean): boolean {
  // An unknown role passes as long as the device is not linked: null with false gives true, while
  // "primary" with true gives false.
  return !linked && (deviceRole === null || deviceRole === "primary");
}

export function createReportActions({ now = currentTime, ...ports }: ReportActionsPorts) {
  // The report methods call this first, so a refused device sends nothing. They are async, so the
  // caller gets a rejected promise and not a synchronous throw.
  function requirePrimary(): void {
    if (!ports.canReportHere()) throw new ReportNotPrimaryError();
  }

  async function send(peer: ReportedPeer, reason: ReportReason, typed = ""): Promise<string> {
    // Trimmed before the cut, so leading spaces do not use up the limit. A comment of blanks alone
    // becomes null.
    const comment = typed.trim().slice(0, REPORT_COMMENT_MAX) || null;
    const { reportId } = await ports.api.reportPeer({ randomId: ports.newRandomId(), peer, reason, comment });
    return reportId;
  }

  function blockOffer(userId: string): string | null {
    // No offer is made for an empty id, for the user's own, or for somebody the port already calls
    // blocked.
    return userId === "" || userId === ports.myUserId() || ports.isBlocked(userId) ? null : userId;
  }

  return {
    available: ports.canReportHere,

    async reportUser(userId: string, reason: ReportReason, comment?: string): Promise<ReportResult> {
      requirePrimary();
      const reportId = await send({ type: "inputReportUser", userId }, reason, comment);
      return { reportId, offerBlock: blockOffer(userId) };
    },

    async reportGroup(conversationId: string, reason: ReportReason, comment?: string): Promise<ReportResult> {
      requirePrimary();
      const reportId = await send({ type: "inputReportGroup", conversationId }, reason, comment);
      // A group report names no single person, so there is nobody to offer.
      return { reportId, offerBlock: null };
    },

    async reportMessages(
      { conversationId, selected, thread }: ChosenMessages,
      reason: ReportReason,
      comment?: string,
    ): Promise<ReportResult> {
      requirePrimary();
      const messages = buildReportEvidence(selected, thread);
      // The evidence also holds context and perhaps the user's own messages. Those are sent but
      // not marked: with one chosen message of Anna's, one of the user's own and three around
      // them, five are sent and one is a target.
      const targets = messages
        .filter((item) => item.selected && item.senderId !== ports.myUserId())
        .map(({ senderId, msgId }) => ({ senderId, msgId }));
      // The evidence is sorted by time, so this is the oldest target, and its sender is the one
      // offered for blocking when several people were reported.
      const [first] = targets;
      // Thrown before the request, so a choice of nothing but one's own messages sends no report.
      if (!first) throw new NothingToReportError();

      const reportId = await send({ type: "inputReportMessages", conversationId, messages }, reason, comment);
      // The report has already been accepted here. A failed mark is therefore logged and
      // swallowed; if it were thrown, the user would see an error and might report the same
      // messages again.
      await ports
        .markReported(conversationId, targets, now())
        .catch((error) => console.warn("[reports] пометка «пожаловался» не записана:", error));
      return { reportId, offerBlock: blockOffer(first.senderId) };
    },

    blockAfterReport: ports.block,
  };
}

export const reportActions = createReportActions({
  api: reportsApi,
  // The session is read at each call, so a change of role or account counts without building the
  // actions anew.
  canReportHere() {
    const { deviceRole, linked } = useAuthStore.getState();
    return canReportFromDevice(deviceRole, linked);
  },
  newRandomId: uuid,
  myUserId,
  // The device holds no list of blocked users, and blocking twice does no harm.
  isBlocked: () => false,
  block: (userId) => contactActions.block(userId),
  markReported: (...mark) => useChatStore.getState().markReported(...mark),
});
