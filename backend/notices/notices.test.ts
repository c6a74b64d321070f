/*
 * Follows one account's notices through posting, paging, reading, clearing and a restart. It
 * checks that sequence numbers go on after a clear and that the read mark stays within what has
 * been posted.
 */
import { expect, it } from "vitest";
import { backendPerTest, signUp } from "../../tests/support/wireClient";

const backend = backendPerTest();

it("pages an account's notices, and never counts one to come as read or cleared", async () => {
  const { userId, call, news } = await signUp(backend, "alice");
  const post = () => backend.control("service", { userId, body: "Hello" });
  async function page(offsetSeq?: number) {
    const { messages, ...marks } = await call("service.getHistory", { offsetSeq, limit: 2 });
    return { seqs: messages.map(({ seq }) => seq), ...marks };
  }
  for (let count = 0; count < 3; count++) await post();
  // The offset itself is left out, so before 2 there is only 1.
  expect((await page(2)).seqs).toEqual([1]);
  expect((await page(1)).seqs).toEqual([]);

  // Takes the updates of the three posts out of the way, so that the later check sees only what
  // reading added.
  await news();
  await call("service.readHistory", { maxSeq: 99 });
  await call("service.readHistory", { maxSeq: 1 });
  expect(await page()).toEqual({ seqs: [2, 3], startSeq: 0, lastReadSeq: 3 });
  // 99 was cut to 3, the newest, and the later 1 was ignored, so there is a single update.
  expect(await news()).toEqual([{ type: "updateServiceRead", maxSeq: 3 }]);

  await call("service.deleteChat");
  await backend.restart();
  await post();
  // The cleared numbers 1 to 3 are not used again, even after a restart.
  expect(await page()).toEqual({ seqs: [4], startSeq: 3, lastReadSeq: 3 });
  expect(await news()).toMatchObject([{ type: "updateServiceMessage", message: { seq: 4, userId } }]);
});
