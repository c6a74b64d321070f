/*
 * Pages through an account's service notices, marks them read up to a sequence number, and clears
 * them. The account comes from the session and not from the input, so a caller reaches only their
 * own notices. The two changing calls answer with an empty object.
 */
import type { ServiceMethods } from "../../src/wire/service";
import { integer, nothing, object, optional, positive } from "../core/checks";
import { clearNotices, noticePage, readNotices } from "../notices/notices";
import type { Service } from "./method";

export const serviceMethods: Service<keyof ServiceMethods> = {
  "service.getHistory": {
    verb: "POST",
    input: object({ offsetSeq: optional(integer), limit: positive }),
    run: ({ account }, input) => noticePage(account, input),
  },
  "service.readHistory": {
    verb: "POST",
    input: object({ maxSeq: integer }),
    run({ backend, account }, { maxSeq }) {
      readNotices(backend, account, maxSeq);
      return {};
    },
  },
  "service.deleteChat": {
    verb: "POST",
    input: nothing,
    run({ backend, account }) {
      clearNotices(backend, account);
      return {};
    },
  },
};
