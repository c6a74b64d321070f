/*
 * Compares the processor time that a backend spends on a message with streaks enabled and without.
 * Two server processes are each given a pair of users who write to each other, and their rounds
 * alternate. Each pair of rounds yields one ratio, and the median of the ratios is reported.
 */
import { expect, it, onTestFinished } from "vitest";
import { startTestBackend } from "../tests/support/backend";
import { type BundledBackend, bundleBackend, type ServerProcess } from "../tests/support/serverProcess";
import { befriend, signUp } from "../tests/support/wireClient";
import { median, report } from "./report";

// Two servers, each in a process of its own, take turns, so that both meet the same load on the machine.

const ROUNDS = 21;
const MESSAGES_PER_ROUND = 200;

/** Gives the function that measures the processor time of a message, in a round in which two write in turns. */
async function serverWithStreaks(bundle: BundledBackend, enabled: boolean) {
  // Kept outside the callback because the rounds need the process itself to ask for its processor
  // time.
  let server: ServerProcess;
  const backend = await startTestBackend({}, async (options) => {
    server = await bundle.start(options);
    return server;
  });
  onTestFinished(backend.stop);
  // The setting is made before any message is sent, so every round runs under it.
  await backend.control("config", { streaks: { enabled } });
  const [alice, boris] = [await signUp(backend, "alice"), await signUp(backend, "boris")];
  await Promise.all([befriend(alice, boris), alice.publishKeys(), boris.publishKeys()]);
  const { conversationId } = await alice.call("chat.resolveDirect", { userId: boris.asInput });
  const sides = [
    { hub: await alice.connect(), payloads: [boris.payload("x".repeat(400))] },
    { hub: await boris.connect(), payloads: [alice.payload("x".repeat(400))] },
  ];

  return {
    streakUpdates: async () => (await alice.news()).filter(({ type }) => type === "updateChatStreak").length,
    async round(): Promise<number> {
      const before = await server.cpuMs();
      // Each pass sends one message from either side, so 100 passes make the 200 messages.
      for (let sent = 0; sent < MESSAGES_PER_ROUND; sent += sides.length) {
        for (const { hub, payloads } of sides) {
          await hub.invoke("SendMessage", { conversationId, envelopeKind: "olm_message", payloads });
        }
      }
      // Processor time leaves out waiting, which elapsed time would include. A round that used 500
      // ms comes to 2.5 ms a message.
      return ((await server.cpuMs()) - before) / MESSAGES_PER_ROUND;
    },
  };
}

it("what counting streaks costs the backend", { timeout: 120_000 }, async () => {
  const bundle = await bundleBackend();
  onTestFinished(bundle.remove);
  const [counting, plain] = [await serverWithStreaks(bundle, true), await serverWithStreaks(bundle, false)];
  const ratios = [];
  // The rounds run one after the other, never together, and a slow spell tends to touch both
  // halves of a ratio.
  for (let round = 0; round < ROUNDS; round++) ratios.push((await counting.round()) / (await plain.round()));

  // Shows that the setting took effect: updates came from one server and none from the other.
  // Without this, a ratio near 1 could mean that both did the same work.
  expect([await counting.streakUpdates(), await plain.streakUpdates()]).toEqual([2, 0]);
  const what = "Backend, processor time of a message with streaks against without";
  report({ what, value: median(ratios), unit: "times", limit: 1.05 });
});
