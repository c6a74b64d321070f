/*
 * Starts a bundled backend, signs up a user and measures the map tiles it serves over HTTP. While
 * the first tile is being made, the hub is pinged over its own connection, which shows whether
 * that work holds it up.
 */
import { expect, it, onTestFinished } from "vitest";
import { startTestBackend } from "../tests/support/backend";
import { bundleBackend } from "../tests/support/serverProcess";
import { signUp } from "../tests/support/wireClient";
import { medianMs, report } from "./report";

/**
 * Twenty columns by ten rows: round 0 asks for 9/250/150 and round 199 for 9/307/195.
 */
const TILES = 200;

it("cuts tiles without holding up the hub", async () => {
  const bundle = await bundleBackend();
  const backend = await startTestBackend({}, bundle.start);
  // The backend stops before the bundle it was started from is removed.
  onTestFinished(() => backend.stop().then(bundle.remove));
  const alice = await signUp(backend, "alice");
  const hub = await alice.connect();
  const { token } = await alice.call("account.getResourceToken", { scope: "tiles" });

  async function fetchTile(address: string): Promise<void> {
    const response = await fetch(`${backend.origin}/maps/tiles/${address}.pbf`, {
      headers: { "x-resource-token": token },
    });
    expect(response.status).toBe(200);
    // The body is read to its end, so that the time covers the transfer too.
    await response.arrayBuffer();
  }

  let isReading = true;
  let slowestPing = 0;
  const first = medianMs(1, () => fetchTile("0/0/0")).finally(() => {
    isReading = false;
  });
  // One ping at a time, until the first tile has settled.
  while (isReading) slowestPing = Math.max(slowestPing, await medianMs(1, () => hub.invoke("Ping")));

  report({ what: "the first tile, with reading the world", value: await first, unit: "ms" });
  report({ what: "the slowest answer of the hub meanwhile", value: slowestPing, unit: "ms", limit: 50 });
  // These lie across Europe, and none is asked for twice.
  const tileMs = await medianMs(TILES, (round) =>
    fetchTile(`9/${250 + (round % 20) * 3}/${150 + Math.floor(round / 20) * 5}`),
  );
  report({ what: "a tile", value: tileMs, unit: "ms", limit: 20 });
});
