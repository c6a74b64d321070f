/*
 * Times the encryption engine inside a browser page: direct messages first, then messages to a
 * group. The whole run happens in one evaluate call, so its constants and helpers live in the
 * callback, and only the finished figures come back to be reported. Each measurement that decrypts
 * takes the ciphertexts that an encrypting one has just returned.
 */
import { openHarness } from "../tests/e2e/fixture";
import type * as Harness from "../tests/e2e/harness/encryption.harness";
import { test } from "./fixture";
import { report } from "./report";

test("the encryption engine, over the browser's storage", async ({ page }) => {
  const app = await openHarness<typeof Harness>(page, "encryption");

  const figures = await app.evaluate(async ({ createKeyServer, post, read, readPost, tell, write }) => {
    const RUNS = 600;
    /** The acknowledgements leave in batches of this size at most, and the journal is cleared after each. */
    const ACK_BATCH = 200;
    const text = JSON.stringify({ text: "Встречаемся в полдень у главного входа", head: "x".repeat(200) });

    const figures: Record<string, number> = {};
    // The figure is the mean over the items, which run strictly one after another. The results are
    // kept in order as input for a later measurement.
    async function measure<Item, Result>(
      what: string,
      items: Item[],
      run: (item: Item, round: number) => Promise<Result>,
    ) {
      const results: Result[] = [];
      const startedAt = performance.now();
      for (const [round, item] of items.entries()) results.push(await run(item, round));
      figures[what] = (performance.now() - startedAt) / items.length;
      return results;
    }

    const server = createKeyServer();
    const [anna, boris] = [await server.addDevice("anna"), await server.addDevice("boris")];
    // One message each way comes first, so that no figure includes the first contact of the two.
    await tell(anna, boris, text);
    await tell(boris, anna, text);
    const texts = Array.from({ length: RUNS }, () => text);
    const writeAll = () => measure("encrypting a direct message", texts, (next) => write(anna, boris, next));

    await measure("decrypting one, without the journal", await writeAll(), (sent) => read(boris, anna, sent));
    const unacknowledged: string[] = [];
    await measure("decrypting one, acknowledged in full batches", await writeAll(), async (sent, round) => {
      await read(boris, anna, sent, `a${round}`);
      // `push` returns the new length, and `splice(0)` empties the list while handing it over.
      // With 600 rounds the journal is cleared in rounds 199, 399 and 599.
      if (unacknowledged.push(`a${round}`) === ACK_BATCH)
        await boris.clearDecryptJournalEntries(unacknowledged.splice(0));
    });
    await measure(`decrypting one of ${RUNS} that are never acknowledged`, await writeAll(), (sent, round) =>
      read(boris, anna, sent, `b${round}`),
    );

    // Boris and 48 more, which with Anna as the sender makes 50.
    const members = [boris];
    while (members.length < 49) members.push(await server.addDevice(`member${members.length}`));
    // The first post to the new members stays out of the figure.
    await post(anna, members, text);
    const posts = await measure("encrypting for a group of 50", texts, (next) => post(anna, members, next));
    await measure("decrypting a group message", posts, (sent) => readPost(boris, sent));
    return figures;
  });

  for (const [what, value] of Object.entries(figures)) report({ what, value, unit: "ms" });
});
