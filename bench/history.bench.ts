/*
 * Reports the timings of a stored history at two sizes, then prints the database operations whose
 * query plan scans a table or sorts. The second part sets no limit: it only writes lines.
 */
import { it } from "vitest";
import { openTestDb } from "../tests/support/chatDatabase";
import { measureHistory } from "./history/measure";
import { unindexedSteps } from "./history/queryPlans";
import { report } from "./report";

// The smaller history shows which figures grow with the number of other conversations.
it.each([100, 1000])("measures a history of %i conversations", async (conversations) => {
  for (const figure of await measureHistory(conversations)) report(figure);
});

it("names the queries that no index serves", async () => {
  const { connection } = await openTestDb();
  for (const [operation, steps] of await unindexedSteps(connection)) {
    process.stdout.write(`no index: ${operation.padEnd(32)}${steps}\n`);
  }
});
