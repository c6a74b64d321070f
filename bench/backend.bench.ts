/*
 * Measures what one message and its acknowledgement cost the backend, and whether a store full of
 * waiting envelopes makes them dearer. Each server is prepared once and gives back a function that
 * runs one round. The rounds alternate between the servers, and the medians are compared.
 */
import { expect, it, onTestFinished } from "vitest";
import { startTestBackend } from "../tests/support/backend";
import { type BundledBackend, bundleBackend, type ServerProcess } from "../tests/support/serverProcess";
import { befriend, type Person, signUp } from "../tests/support/wireClient";
import { median, report } from "./report";

// Two servers, each in a process of its own, take turns, so that both meet the same load on the machine.

const WAITING = 100_000;
const SENT_TOGETHER = 1000;
const ROUNDS = 15;
const MESSAGES_PER_ROUND = 200;
const CIPHERTEXT = "x".repeat(400);

/**
 * Friendship and keys come before the chat is resolved. The returned function sends one message
 * over a connection that stays open, so only the sending is repeated.
 */
async function chatOf(from: Person, to: Person) {
  await Promise.all([befriend(from, to), from.publishKeys(), to.publishKeys()]);
  const { conversationId } = await from.call("chat.resolveDirect", { userId: to.asInput });
  const hub = await from.connect();
  const payloads = [to.payload(CIPHERTEXT)];
  return () => hub.invoke("SendMessage", { conversationId, envelopeKind: "olm_message", payloads });
}

/** Gives the function that measures one round: messages that are sent, delivered and acknowledged singly. */
async function serverWith(bundle: BundledBackend, waiting: number) {
  let server: ServerProcess;
  const backend = await startTestBackend({}, async (options) => {
    server = await bundle.start(options);
    return server;
  });
  onTestFinished(backend.stop);
  const sendToAbsent = await chatOf(await signUp(backend, "writer"), await signUp(backend, "absent"));
  // The absent person never connects here, so these envelopes stay unacknowledged. 100,000 take
  // 100 batches; zero takes none.
  for (let sent = 0; sent < waiting; sent += SENT_TOGETHER)
    await Promise.all(Array.from({ length: SENT_TOGETHER }, sendToAbsent));

  const reader = await signUp(backend, "boris");
  const send = await chatOf(await signUp(backend, "alice"), reader);
  const hub = await reader.connect();
  return async () => {
    const [startedAt, cpuBefore] = [performance.now(), await server.cpuMs()];
    // The next message is sent only after the last one's acknowledgement has returned, so nothing
    // overlaps.
    for (let count = 0; count < MESSAGES_PER_ROUND; count++)
      await hub.invoke("AckMessages", [(await send()).messageId]);
    // Taking the envelopes out empties the list, so each round counts only its own 200.
    expect(hub.heardSoFar.envelopes.splice(0)).toHaveLength(MESSAGES_PER_ROUND);
    return {
      time: (performance.now() - startedAt) / MESSAGES_PER_ROUND,
      "processor time": ((await server.cpuMs()) - cpuBefore) / MESSAGES_PER_ROUND,
    };
  };
}

it("what a message costs the backend", { timeout: 600_000 }, async () => {
  const bundle = await bundleBackend();
  onTestFinished(bundle.remove);
  const [onFull, onEmpty] = [await serverWith(bundle, WAITING), await serverWith(bundle, 0)];
  const rounds = [];
  // The two awaits run in turn, never side by side, so the servers do not compete.
  for (let round = 0; round < ROUNDS; round++) rounds.push({ empty: await onEmpty(), full: await onFull() });

  for (const cost of ["time", "processor time"] as const) {
    const none = median(rounds.map(({ empty }) => empty[cost]));
    const many = median(rounds.map(({ full }) => full[cost]));
    report({ what: `Backend, ${cost} of a message and its ACK`, value: none, unit: "ms" });
    // A ratio, so the machine's own speed largely cancels out: 1.2 allows a fifth more.
    report({
      what: `Backend, the same with ${WAITING} envelopes waiting`,
      value: many / none,
      unit: "times",
      limit: 1.2,
    });
  }
});
