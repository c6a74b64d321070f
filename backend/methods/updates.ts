/*
 * Serves an account's update log through two GET methods: one runs withPts, the other hands an
 * optional pts and a limit above zero to readPage. Both admit callers with pending access.
 */
import type { UpdatesMethods } from "../../src/wire/updates";
import { nothing, object, optional, queryInteger, text, where } from "../core/checks";
import { withPts } from "../updates/log";
import { readPage } from "../updates/pages";
import type { Service } from "./method";

export const updatesMethods: Service<keyof UpdatesMethods> = {
  "updates.getState": { verb: "GET", access: "pending", input: nothing, run: withPts },
  "updates.getDifference": {
    verb: "GET",
    access: "pending",
    input: object({ pts: optional(text), limit: where(queryInteger, (limit) => limit > 0) }),
    run: (caller, { pts, limit }) => readPage(caller, pts, limit),
  },
};
