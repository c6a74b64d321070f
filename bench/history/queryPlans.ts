import { type ChatDb, createChatDb } from "../../src/chatdata/db/chatDb";
import type { SqlRunner } from "../../src/platform/database";
import { aMessage } from "../../tests/support/messages";

/** A plan does not depend on values, so a list of one text stands in for nearly every argument. */
const ANYTHING = ["x"];

const ARGUMENTS: Partial<Record<keyof ChatDb, unknown[]>> = {
  deleteKvByPrefix: ["x"],
  countUndecryptableFor: ["x", { senderId: "x" }],
  exportTablePage: ["messages"],
  searchMessages: [{ match: "x" }],
  getNthIncomingFromEnd: ["x", 1],
  insertMessagesWithIds: [[aMessage("x")]],
  insertMessageWithId: [aMessage("x")],
  insertNewest: [aMessage("x")],
};

const WITHOUT_PLAN_OF_THEIR_OWN = /^(inTransaction|exportPage|import|insertOutgoingMedia|wipe)/;

/** For every operation that reads a whole table or sorts its result, what `EXPLAIN QUERY PLAN` says of it. */
export async function unindexedSteps(connection: SqlRunner): Promise<[operation: string, steps: string][]> {
  let steps: string[] = [];
  const explaining = createChatDb({
    async execute(sql) {
      const { rows } = await connection.execute(`EXPLAIN QUERY PLAN ${sql}`);
      steps.push(...rows.map((row) => String(row.detail)).filter(isUnindexed));
      return { rows: [], rowsAffected: 0 };
    },
  });

  const found: [string, string][] = [];
  for (const [name, operation] of Object.entries(explaining)) {
    if (WITHOUT_PLAN_OF_THEIR_OWN.test(name)) continue;
    steps = [];
    await Reflect.apply(operation, undefined, ARGUMENTS[name as keyof ChatDb] ?? Array(6).fill(ANYTHING));
    if (steps.length > 0) found.push([name, [...new Set(steps)].join("; ")]);
  }
  return found;
}

function isUnindexed(step: string): boolean {
  return /^SCAN [a-z]|TEMP B-TREE/.test(step) && !step.includes("VIRTUAL TABLE");
}
