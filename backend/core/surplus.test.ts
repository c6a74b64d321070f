/*
 * Floods one queue from a single sender and checks that the limit costs only that sender, and only
 * the oldest items.
 */
import { expect, it } from "vitest";
import { MAX_ENCRYPTED_PAYLOAD_LENGTH } from "../../src/wire/constants";
import { dropSurplus } from "./surplus";

// An empty message still counts 1024, so 2 ** 25 holds 32,768 of them. The count runs only at
// multiples of 100, which leaves a small excess below 33,000.
it.each([
  ["long", MAX_ENCRYPTED_PAYLOAD_LENGTH, 3000, 1000],
  ["empty", 0, 34_000, 33_000],
])("lets whoever floods a phone with %s messages push out only their own oldest", (_, length, sent, most) => {
  const queue = new Map<string, { senderId: string; encryptedPayload: string }>();
  function send(senderId: string, id: string, encryptedPayload: string) {
    queue.set(id, { senderId, encryptedPayload });
    dropSurplus(queue, (waiting) => waiting);
  }

  send("friend", "hello", "x");
  const flood = Array.from({ length: sent }, (_, index) => `flood ${index}`);
  for (const [index, id] of flood.entries()) {
    // An accomplice sends whenever the queue is about to be added up.
    if (queue.size % 100 === 99) send("eve", `help ${index}`, "");
    send("mallory", id, "x".repeat(length));
  }
  const kept = [...queue].flatMap(([id, { senderId }]) => (senderId === "mallory" ? id : []));
  expect([...queue.keys()][0]).toBe("hello");
  // What is left must be the unbroken end of the flood.
  expect(kept).toEqual(flood.slice(-kept.length));
  expect(kept.length).toBeLessThan(most);
});
