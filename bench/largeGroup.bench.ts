/*
 * Shows how much a first message to a large group delays a chat with someone else. Anna's session
 * with Boris is set up first, and only then are her calls for devices and keys slowed down. A
 * series of ordinary messages gives the usual time, and a second series runs for as long as the
 * group message is being encrypted.
 */
import { it } from "vitest";
import { wait } from "../src/platform/clock";
import { createKeyServer, tell } from "../tests/support/keyServer";
import { median, report } from "./report";

const MEMBERS = 500;
const CALL_MS = 50;

it(`another chat during the first message to a group of ${MEMBERS}`, { timeout: 300_000 }, async () => {
  const server = createKeyServer();
  const [anna, boris] = [await server.addDevice("anna"), await server.addDevice("boris")];
  await tell(anna, boris, "hello");
  await tell(boris, anna, "hi");
  const members: string[] = [];
  while (members.length < MEMBERS) members.push((await server.addDevice(`member${members.length}`)).userId);

  const { api } = anna;
  // The original functions are taken out first, since the replacements would otherwise call
  // themselves.
  const { getDevices, claimKeys } = api;
  api.getDevices = (userId) => wait(CALL_MS).then(() => getDevices(userId));
  api.claimKeys = (devices) => wait(CALL_MS).then(() => claimKeys(devices));

  /** The answer to the send belongs to the time that a message takes. */
  async function messageMs(): Promise<number> {
    const startedAt = performance.now();
    await anna.encryptTo(boris.userId, "text");
    await wait(CALL_MS);
    return performance.now() - startedAt;
  }

  const usual: number[] = [];
  while (usual.length < 20) usual.push(await messageMs());

  let isSent = false;
  // Not awaited here, so that the loop below can send messages beside it; the flag ends that loop.
  const sending = anna.encryptGroupMessage("group", members, "text").then(() => {
    isSent = true;
  });
  const meanwhile: number[] = [];
  while (!isSent) meanwhile.push(await messageMs());
  await sending;

  const what = `Node, the first message to ${MEMBERS} unknown members, ${CALL_MS} ms a call`;
  report({ what: `${what}: a message in another chat`, value: median(meanwhile), unit: "ms" });
  // With a usual time of 60 ms, a slowest message of 90 ms just meets the limit of 1.5.
  const value = Math.max(...meanwhile) / median(usual);
  report({ what: "  the slowest against the usual time", value, unit: "×", limit: 1.5 });
});
