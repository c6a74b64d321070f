/*
 * Tests font loading through to the layout of text, with scripted server answers and the test
 * platform's files. `serve` sets the answer and returns a mock that counts requests, and `cached`
 * lists what is left in the cache folder. Before a test the platform and the font statuses are
 * reset.
 */
import { readFileSync } from "node:fs";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { sampleText } from "../../../../tests/support/sampleEdits";
import { cacheDir, list } from "../../../platform/files";
import { type ScriptedAnswer, testPlatform } from "../../../platform/testing";
import { textLayoutOf } from "./drawText";
import { ensureFont, ensureFonts, fontStatus, usePhotoEditFonts } from "./fontLoader";
import { fontFileUrl, photoEditFontsBase } from "./fonts";

/**
 * A real font file, since bytes that cannot be parsed would count as a failed load.
 */
const FACE = {
  status: 200,
  data: readFileSync("node_modules/@expo-google-fonts/pt-mono/400Regular/PTMono_400Regular.ttf"),
};

const cached = async () => (await list(`${cacheDir}/photo-edit-fonts`)).map(({ name }) => name);

function serve(answer: (url: string) => ScriptedAnswer | Promise<ScriptedAnswer>) {
  const server = vi.fn(answer);
  testPlatform.transfers.answer(({ url }) => server(url));
  return server;
}

beforeEach(() => {
  testPlatform.reset();
  testPlatform.build.set("API_BASE_URL", "https://zuna.test");
  usePhotoEditFonts.setState({ status: {} });
});
afterEach(() => vi.useRealTimers());

// A blank address falls back to the API's own, and spaces and trailing slashes are trimmed from a
// configured one.
it.each([
  ["  ", "https://api/static/fonts/v1/A.ttf"],
  [" https://cdn/f// ", "https://cdn/f/v1/A.ttf"],
])("finds the files with the address %j", (configured, url) => {
  expect(fontFileUrl(photoEditFontsBase(configured, "https://api/"), "A.ttf")).toBe(url);
});

it("downloads a font once, lays its texts out anew, and finds it in the cache after a restart", async () => {
  const server = serve((url) => (url.endsWith("/PTMono-Regular.ttf") ? FACE : { status: 404 }));
  const width = () => textLayoutOf(sampleText({ font: "ptMono", text: "iiii" })).width;
  // Both calls ask for ptMono while it is loading, and must share one download.
  const loads = Promise.all([
    ensureFont("ptMono"),
    ensureFonts(["system", "ptMono", "caveat", "caveat", "unknown"]),
  ]);
  expect(fontStatus("ptMono")).toBe("loading");
  expect(width()).not.toBeCloseTo(240, 0);

  // Caveat was asked for twice but is reported once; the system font and the unknown id need no
  // download.
  expect(await loads).toEqual([true, ["caveat"]]);
  // Four equally wide letters of 60 each. The earlier width came from the fallback font and must
  // not be served from the cache.
  expect(width()).toBeCloseTo(240, 0);

  // Stands for a restart: the statuses are gone, the files remain.
  usePhotoEditFonts.setState({ status: {} });
  expect(await ensureFont("ptMono")).toBe(true);
  // One request for ptMono and one for caveat, with none added by the load after the restart.
  expect(server).toHaveBeenCalledTimes(2);
});

it.each<[string, ScriptedAnswer | Promise<never>]>([
  ["is not found", { status: 404 }],
  ["is a web page", { status: 200, data: "<html>Sign in to the hotel's network</html>" }],
  ["never comes", new Promise<never>(() => {})],
])("keeps nothing of a font that %s, and tries again when it is asked", async (_, answer) => {
  vi.useFakeTimers({ toFake: ["setTimeout", "clearTimeout"] });
  const server = serve(() => answer);
  const load = ensureFont("lobster");
  await vi.waitFor(() => expect(server).toHaveBeenCalled());
  // As long as the loader's own timeout, which ends the request that never comes.
  await vi.advanceTimersByTimeAsync(15_000);
  // The empty list also proves that no partial file stays behind.
  expect([await load, fontStatus("lobster"), await cached()]).toEqual([false, "failed", []]);

  serve(() => FACE);
  expect([await ensureFont("lobster"), await cached()]).toEqual([true, ["v1-Lobster-Regular.ttf"]]);
});
