// This folder takes in reports of abuse, checks their evidence, and carries out what a moderator decides.

import { randomUUID } from "node:crypto";
import type { ReportedPeer, ReportPeerRequest } from "../../src/wire/reports";
import { accountOf } from "../accounts/accounts";
import type { Backend, Caller } from "../backend";
import { countTry } from "../core/flood";
import { refuse } from "../core/refusal";
import { iso } from "../core/time";
import type { Account } from "../state/account";
import type { Report } from "../state/report";
import { judgeEvidence } from "./franking";

/** A repeated request gets the same report. Evidence that fails its check is kept too, and marked so. */
export function fileReport(caller: Caller, { randomId, peer, reason, comment }: ReportPeerRequest): Report {
  const { backend, account, session } = caller;
  if (session.role !== "primary") refuse("DEVICE_NOT_PRIMARY");
  const key = `${account.id}:${randomId}`;
  const earlier = backend.state.reports.get(key);
  if (earlier) return earlier;

  const checked = checkPeer(caller, peer);
  countTry(backend, "report", account.id);
  const filedAt = iso(backend.now());
  const report = { id: randomUUID(), reporterId: account.id, filedAt, reason, comment, peer: checked };
  backend.state.reports.set(key, report);
  return report;
}

function checkPeer({ backend, account }: Caller, peer: ReportedPeer): Report["peer"] {
  if (peer.type === "inputReportUser") return { ...peer, userId: accountOf(backend, peer.userId).id };
  const conversation = backend.state.conversations.get(peer.conversationId);
  // Whoever was thrown out of a group may have the most to report.
  const knowsIt = conversation?.members.has(account.id) || conversation?.formerMemberIds?.has(account.id);
  if (!knowsIt) refuse("CHAT_NOT_PARTICIPANT");
  if (peer.type === "inputReportGroup") return peer;
  const messages = peer.messages.map((item) => ({
    ...item,
    verdict: judgeEvidence(backend, peer.conversationId, item),
  }));
  return { ...peer, messages };
}

/** Reports about the user stay, or deleting the account would destroy the evidence. */
export function forgetReportsBy({ state }: Backend, { id }: Account): void {
  for (const [key, { reporterId }] of state.reports) if (reporterId === id) state.reports.delete(key);
}
