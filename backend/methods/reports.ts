/*
 * Checks reports about a user, a group or single messages and files them. The checks are built
 * from small ones upwards: evidence items form the list in a message report, and the peer check
 * picks one of three shapes by its type. Only a request that passes reaches fileReport.
 */
import {
  REPORT_COMMENT_MAX,
  REPORT_MAX_MESSAGES,
  REPORT_REASONS,
  REPORT_TEXT_MAX,
  type ReportedPeer,
  type ReportMethods,
} from "../../src/wire/reports";
import {
  type Check,
  flag,
  id,
  integer,
  list,
  longText,
  nullable,
  object,
  oneOf,
  optional,
  record,
  time,
  where,
} from "../core/checks";
import { fileReport } from "../moderation/reports";
import type { Service } from "./method";

/**
 * A text of exactly maxLength still passes.
 */
const textUpTo = (maxLength: number) => where(longText, ({ length }) => length <= maxLength);

// What the reported sender chose may have any length, or an odd message id would make a message unreportable.
const proof = { key: longText, commitment: longText, tag: longText };
const evidenceItem = object({
  msgId: longText,
  senderId: id,
  sentAt: time,
  text: nullable(textUpTo(REPORT_TEXT_MAX)),
  mediaKind: nullable(longText),
  selected: flag,
  franking: optional(
    object({
      v: optional(integer),
      ...proof,
      bodyDigest: optional(longText),
      attachment: optional(longText),
      edit: optional(object({ ...proof, bodyDigest: longText })),
    }),
  ),
});

const reportedUser = object({ type: oneOf("inputReportUser"), userId: id });
const reportedGroup = object({ type: oneOf("inputReportGroup"), conversationId: id });
/**
 * At least one message has to be selected. An empty list fails as well, because some finds nothing
 * in it.
 */
const reportedMessages = object({
  type: oneOf("inputReportMessages"),
  conversationId: id,
  messages: where(list(evidenceItem, REPORT_MAX_MESSAGES), (items) => items.some(({ selected }) => selected)),
});

const peer: Check<ReportedPeer> = (value) => {
  const { type } = record(value);
  if (type === "inputReportUser") return reportedUser(value);
  // An unknown type goes to reportedMessages too, where oneOf turns it down, so it needs no branch
  // of its own.
  return type === "inputReportGroup" ? reportedGroup(value) : reportedMessages(value);
};

export const reportMethods: Service<keyof ReportMethods> = {
  "account.reportPeer": {
    verb: "POST",
    input: object({
      randomId: id,
      peer,
      reason: oneOf(...REPORT_REASONS),
      comment: nullable(textUpTo(REPORT_COMMENT_MAX)),
    }),
    run: (caller, request) => ({ reportId: fileReport(caller, request).id }),
  },
};
