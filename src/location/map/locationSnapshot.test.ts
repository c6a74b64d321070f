/*
 * Tests the snapshot cache against the platform's file functions, with only the map renderer
 * replaced by a mock. The cases cover where a picture is stored, what a removal takes with it,
 * what happens when a removal or a failed move meets a running job, and how many renders run
 * together. The last case checks the halo's radius.
 */
import { beforeEach, expect, it, vi } from "vitest";
import { cacheDir, exists, writeText } from "../../platform/files";
import { uuid } from "../../platform/random";
import { accuracyRadiusStops } from "./halo";
import {
  cachedLocationSnapshot,
  clearLocationSnapshots,
  locationSnapshot,
  removeLocationSnapshots,
  type SnapshotKey,
} from "./locationSnapshot";

/**
 * The call to vi.mock is lifted above the imports, so the function it uses must be lifted as well.
 */
const snapshotMap = vi.hoisted(() => vi.fn<() => Promise<string | null>>());
vi.mock("./mapProvider", () => ({ mapProvider: () => ({ snapshotMap }) }));

const keyOf = (msgId: string, rest = {}) => ({
  conversationId: "chat",
  senderId: "anna",
  msgId,
  isDark: false,
  ...rest,
});
const ask = (key: SnapshotKey) => locationSnapshot(key, "abc", { lat: 1, lon: 2 }, 240, 140);
const isOnDisk = (uri: string | null) => exists(uri!.replace("file://", ""));

/**
 * Writes a real file under a new name, because the cache moves the rendered file to its own path.
 */
async function render(): Promise<string> {
  const path = `${cacheDir}/${uuid()}.png`;
  await writeText(path, "picture");
  return `file://${path}`;
}

// The cache remembers finished paths in its module, so without this a test could get the picture
// of an earlier one.
beforeEach(async () => {
  await clearLocationSnapshots();
  snapshotMap.mockReset().mockImplementation(render);
});

it("keeps a picture inside its folder, whatever the message is called", async () => {
  const key = keyOf("../../../k42");
  const uri = await ask(key);
  // In the file name, l stands for the light scheme and 3772q3 is shortHash of the style "abc".
  expect(uri).toMatch(/\/locsnap\/chat\/anna\/[\w-]+\/l-3772q3\.png$/);
  expect(cachedLocationSnapshot(key, "abc")).toBe(uri);
});

it("gives no message the picture of another that has the same id", async () => {
  const others = [{}, { senderId: "mallory" }, { conversationId: "other" }, { isDark: true }];
  const uris = await Promise.all(others.map((rest) => ask(keyOf("k42", rest))));
  expect(new Set(uris).size).toBe(others.length);
});

it.each([
  ["a message", () => removeLocationSnapshots("chat", keyOf("k4")), [false, true, true]],
  ["a conversation", () => removeLocationSnapshots("chat"), [false, false, true]],
  ["the account", clearLocationSnapshots, [false, false, false]],
])("removes the pictures of %s from disk and memory", async (_, remove, left) => {
  // The names share beginnings on purpose: k4 with k42, and chat with chat2. A removal that
  // compared bare prefixes would take too much.
  const keys = [keyOf("k4"), keyOf("k42"), keyOf("k4", { conversationId: "chat2" })];
  const uris = await Promise.all(keys.map(ask));
  await remove();
  expect(await Promise.all(uris.map(isOnDisk))).toEqual(left);
  expect(keys.map((key) => cachedLocationSnapshot(key, "abc") !== null)).toEqual(left);
});

it("keeps no picture whose message was deleted while it was drawn", async () => {
  // The removal happens inside the render, so the job finds itself unwanted when the picture is
  // done, deletes the file and answers null.
  snapshotMap.mockImplementation(() => removeLocationSnapshots("chat", keyOf("k42")).then(render));
  expect(await ask(keyOf("k42"))).toBeNull();
  expect(await exists(`${cacheDir}/locsnap/chat/anna/k42/l-3772q3.png`)).toBe(false);
});

it("does not remember a picture that could not be put in its place", async () => {
  // No file lies at this path, so the move fails. The caller still gets the rendered path, but the
  // cache does not list it.
  snapshotMap.mockResolvedValueOnce(`file://${cacheDir}/gone.png`);
  expect([await ask(keyOf("lost")), cachedLocationSnapshot(keyOf("lost"), "abc")]).toEqual([
    `file://${cacheDir}/gone.png`,
    null,
  ]);
});

it("renders two at once, and one for two callers", async () => {
  const renders: ((uri: null) => void)[] = [];
  snapshotMap.mockImplementation(() => new Promise((resolve) => renders.push(resolve)));
  // The two requests for "a" share one job, which leaves four jobs for two places.
  const [first] = ["a", "a", "b", "c", "d"].map((msgId) => ask(keyOf(msgId)));
  await vi.waitFor(() => expect(renders).toHaveLength(2));
  // Ending one render frees one place, so exactly one more starts.
  renders[0]!(null);
  await first;
  await vi.waitFor(() => expect(renders).toHaveLength(3));
});

it("draws a halo of the true size, but none at a pole or for a useless accuracy", () => {
  // The first stop is the radius at zoom 0, and each zoom step doubles it, so this is the radius
  // at zoom 15.
  expect(accuracyRadiusStops(0, 100)![0] * 2 ** 15).toBeCloseTo(20.93);
  expect(accuracyRadiusStops(90, 100)).toBeNull();
  // 2000.5 lies just above the limit of 2000 metres.
  for (const accuracy of [2000.5, 0, -1, Number.NaN, undefined])
    expect(accuracyRadiusStops(0, accuracy)).toBeNull();
});
