/*
 * Tests the sticker store together with its downloads and its storage, on a test platform with
 * scripted HTTP answers and a file tree to inspect. The store is shared by the whole module, so
 * its state is put back before each case. The cases compare what was requested, which files are
 * left and what status the store reports.
 */
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import { aMessage } from "../../../tests/support/messages";
import { documentDir } from "../../platform/files";
import { type ScriptedRequest, testPlatform } from "../../platform/testing";
import { getApiBaseUrl } from "../../session/transport/endpointStore";
import { messagePreviewText } from "../previews/boundPreview";
import { loadStickerAnimation, stickerFileUrl } from "./stickerFiles";
import { parseStickerSets, stickerFilePath } from "./stickerPacks";
import { useStickerStore } from "./stickerStore";

const LIST_PATH = "/api/stickers.getStickerSets";
const catalogue = useStickerStore.getState;
/**
 * Stands for an app restart: the catalogue in memory goes, while the files and the stored JSON
 * stay. The status falls back to idle, so the next refresh fetches even though the store's inner
 * time of the last fetch survives.
 */
const restart = () => useStickerStore.setState(useStickerStore.getInitialState());
const sticker = (id: string) => ({ id, url: `/files/${encodeURIComponent(id)}`, emoji: "😺" });
const cats = (version: number, ...ids: string[]) => ({ id: "cats", version, stickers: ids.map(sticker) });

/**
 * Returns the array of requested paths, which goes on filling as requests come in. A file whose
 * path ends in "broken" gets HTML, which fails to parse as JSON.
 */
function serve(...sets: unknown[]): string[] {
  const paths: string[] = [];
  testPlatform.http.answer(({ path }: ScriptedRequest) => {
    paths.push(path);
    if (path === LIST_PATH) return { status: 200, data: { sets } };
    return { status: 200, data: path.endsWith("broken") ? "<html>" : '{"frames":3}' };
  });
  return paths;
}

beforeEach(() => {
  testPlatform.reset();
  restart();
  vi.spyOn(console, "warn").mockImplementation(() => undefined);
});
afterEach(() => vi.restoreAllMocks());

it("keeps of the server's list what is well formed", () => {
  const noEmoji = { id: "2", url: "/2" };
  // Only the first pack survives, without its second sticker. The others have no valid sticker,
  // have a string for a version, or are null.
  const sets = [
    { id: "cats", version: 1, stickers: [sticker("1"), noEmoji] },
    { id: "empty", version: 1, stickers: [noEmoji] },
    { ...cats(1, "1"), version: "1" },
    null,
  ];
  expect(parseStickerSets(sets)).toEqual([{ ...cats(1, "1"), title: "cats" }]);
});

it("downloads past a broken file, and has the catalogue after a restart without the server", async () => {
  serve(cats(1, "broken", "purr"));
  await catalogue().refresh();
  restart();
  await catalogue().hydrate();

  const purr = { pack: "cats", id: "purr" };
  expect(testPlatform.files.tree()).toEqual([`${documentDir}/stickers/cats/1/purr.json`]);
  expect(await loadStickerAnimation(stickerFilePath(catalogue(), purr)!)).toEqual({ frames: 3 });
  expect(await loadStickerAnimation(`${documentDir}/missing.json`)).toBeNull();
  expect(messagePreviewText(aMessage("m", { kind: "sticker", sticker: purr }))).toBe("😺 Стикер");
});

it("replaces the files of a pack whose version rose, but fetches a fresh list only by force", async () => {
  const first = serve(cats(1, "purr"));
  // The forced call joins the refresh already running, and the call after it finds the list fresh,
  // so one list request and one download are made.
  await Promise.all([catalogue().refresh(), catalogue().refresh(true)]);
  await catalogue().refresh();
  expect(first).toEqual([LIST_PATH, "/files/purr"]);

  serve(cats(2, "purr"));
  await catalogue().refresh(true);
  expect(testPlatform.files.tree()).toEqual([`${documentDir}/stickers/cats/2/purr.json`]);
  expect(Object.keys(catalogue().files)).toEqual(["cats/2/purr"]);
});

it("keeps files inside the sticker directory whatever their ids", async () => {
  // As path segments both ids would climb out of the directory, so each is replaced by x- and 64
  // characters.
  serve({ ...cats(1, "../../../x"), id: ".." });
  await catalogue().refresh();
  expect(testPlatform.files.tree()).toEqual([
    expect.stringMatching(/\/stickers\/x-\w{64}\/1\/x-\w{64}\.json$/),
  ]);
});

it("fetches the list for an unknown pack, and tells a failure from a pack that does not exist", async () => {
  serve(cats(1, "purr"));
  await catalogue().ensurePack("cats");
  testPlatform.http.answer(() => ({ status: 500 }));
  await catalogue().refresh(true);
  expect(catalogue()).toMatchObject({ status: "error", packs: [{ id: "cats" }] });
  // The list fails again, so whether dogs exists stays open and the call rejects.
  await expect(catalogue().ensurePack("dogs")).rejects.toThrow("dogs");

  serve(cats(1, "purr"));
  // A list that arrives without dogs settles it: there is no such pack, and the call resolves.
  await catalogue().ensurePack("dogs");
  expect(catalogue().status).toBe("ready");
});

it("resolves a path against the API and leaves an absolute address alone", () => {
  expect(["a.json", "/a.json", "HTTPS://cdn/a.json"].map(stickerFileUrl)).toEqual([
    `${getApiBaseUrl()}/a.json`,
    `${getApiBaseUrl()}/a.json`,
    "HTTPS://cdn/a.json",
  ]);
});
