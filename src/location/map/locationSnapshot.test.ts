import { expect, it, vi } from "vitest";
import { cacheDir, writeText } from "../../platform/files";
import { accuracyRadiusStops } from "./halo";
import { cachedLocationSnapshot, locationSnapshot } from "./locationSnapshot";

const snapshotMap = vi.hoisted(() => vi.fn<() => Promise<string | null>>());
vi.mock("./mapProvider", () => ({ mapProvider: () => ({ snapshotMap }) }));

const ask = (key: string) => locationSnapshot(key, "abc", { lat: 1, lon: 2 }, 240, 140);

it("keeps a picture inside its folder, whatever the message is called", async () => {
  await writeText(`${cacheDir}/rendered.png`, "picture");
  snapshotMap.mockResolvedValueOnce(`file://${cacheDir}/rendered.png`);
  const uri = `file://${cacheDir}/locsnap/___k42-l-3772q3.png`;
  expect([await ask("../k42-l"), cachedLocationSnapshot("../k42-l", "abc")]).toEqual([uri, uri]);
});

it("does not remember a picture that could not be put in its place", async () => {
  snapshotMap.mockResolvedValueOnce(`file://${cacheDir}/gone.png`);
  expect([await ask("lost"), cachedLocationSnapshot("lost", "abc")]).toEqual([
    `file://${cacheDir}/gone.png`,
    null,
  ]);
});

it("renders two at once, and one for two callers", async () => {
  const renders: ((uri: null) => void)[] = [];
  snapshotMap.mockImplementation(() => new Promise((resolve) => renders.push(resolve)));
  const [first] = ["a", "a", "b", "c", "d"].map(ask);
  await vi.waitFor(() => expect(renders).toHaveLength(2));
  renders[0]!(null);
  await first;
  await vi.waitFor(() => expect(renders).toHaveLength(3));
});

it("draws a halo of the true size, but none at a pole or for a useless accuracy", () => {
  expect(accuracyRadiusStops(0, 100)![0] * 2 ** 15).toBeCloseTo(20.93);
  expect(accuracyRadiusStops(90, 100)).toBeNull();
  for (const accuracy of [2000.5, 0, -1, Number.NaN, undefined])
    expect(accuracyRadiusStops(0, accuracy)).toBeNull();
});
