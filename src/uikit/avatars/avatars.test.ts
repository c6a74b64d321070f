/*
 * Covers the avatar helpers below the components: building addresses, choosing initials and
 * colours, caching files and uploading to a presigned address. Transfers and files belong to the
 * test platform, which is reset before each test, so a case sets only the answer it needs.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { pngBomb } from "../../../tests/support/pictures";
import { Image } from "../../foundation/trackedToolkit";
import { AvatarCache } from "../../platform/avatarCache";
import { cacheDir } from "../../platform/files";
import { testPlatform as t } from "../../platform/testing";
import { buildAvatarUrl, buildMoodVideoUrl } from "./addresses";
import { clearAvatarDiskCache, ensureCachedAvatar, localCandidateUri } from "./avatarFiles";
import { avatarColorOf, avatarInitials } from "./monogram";
import { putToPresigned } from "./putToPresigned";

const URL = "https://files.test/x";

beforeEach(() => t.reset());
afterEach(() => void vi.restoreAllMocks());

describe("picture addresses", () => {
  // One base ends in a slash and the other does not; both must give exactly one slash before the
  // user id.
  const providers = { a: "https://a.test/p", b: "https://b.test/" };

  // The id is cut at its first underscore, so "a_x_y" is code "x_y" at provider "a". An id with
  // nothing before or after the cut has no address, nor has an unknown provider. "constructor"
  // exists on every plain object by inheritance, so only a check of own keys refuses it.
  it.each([
    ["a_x_y", "full", "https://a.test/p/u/x_y.jpg"],
    ["b_x", "small", "https://b.test/u/x_sm.jpg"],
    ["_a_x", "full", null],
    ["a_", "full", null],
    ["a", "full", null],
    ["c_x", "full", null],
    ["constructor_x", "full", null],
  ] as const)("of %s, %s", (avatarId, size, url) => {
    expect(buildAvatarUrl(providers, "u", avatarId, size)).toBe(url);
  });

  it("has a mood's video beside its pictures", () => {
    expect(buildMoodVideoUrl(providers, "u", "b_x")).toBe("https://b.test/u/x.mp4");
  });
});

describe("an avatar without a picture", () => {
  // The first and the last word count, so "a b c" gives "AC". The family and the flag consist of
  // several code points each, and must not be split.
  it.each([
    ["  анна   петрова ", "АП"],
    ["a b c", "AC"],
    ["bob", "B"],
    [" \n", "?"],
    ["👩‍👩‍👧 family 🇷🇺", "👩‍👩‍👧🇷🇺"],
  ])("shows %j as %s", (name, initials) => {
    expect(avatarInitials(name)).toBe(initials);
  });

  it("takes its colour from the name's UTF-16 units", () => {
    // The eight colours are named by their index, so the results read as positions in the palette.
    const colors = ["", "a", "ab", "🦊", "Александра"].map((name) => avatarColorOf(name, [..."01234567"]));
    expect(colors).toEqual(["0", "1", "1", "4", "5"]);
  });
});

describe("the avatar files", () => {
  // The slash, the spaces and the colon each become an underscore, which makes the key a single
  // file name. Writer and reader must agree on it, as the views guess the path without asking.
  it("puts a picture where the views look for it, whatever its ids hold", async () => {
    t.transfers.answer(() => ({ status: 200, data: pngBomb(8) }));
    const file = await ensureCachedAvatar(URL, "../u 1", "a_x:y", "small");
    expect(file).toBe(`file://${cacheDir}/avatars/.._u_1_a_x_y_small.jpg`);
    expect(localCandidateUri("../u 1", "a_x:y", "small")).toBe(file);
  });

  it("leaves a picture to the image loader only where the device has no cache", async () => {
    vi.spyOn(console, "warn").mockImplementation(() => {});
    const prefetch = vi.spyOn(Image, "prefetch").mockRejectedValue(new Error("offline"));
    t.transfers.answer(() => ({ status: 404 }));
    expect(await ensureCachedAvatar(URL, "u", "a_gone", "full")).toBeNull();
    expect(prefetch).not.toHaveBeenCalled();

    // Without the native module the loader is asked to prefetch, and its rejection must not reach
    // the caller.
    vi.spyOn(AvatarCache, "get").mockReturnValue(null);
    expect(await ensureCachedAvatar(URL, "u", "a_gone", "full")).toBeNull();
    expect(prefetch).toHaveBeenCalledWith(URL);
  });

  it("does not remember a file that a clearing has overtaken", async () => {
    t.transfers.answer(() => ({ status: 200, data: pngBomb(8) }));
    // The download starts first and keeps the map it began with; the clearing then swaps in a new
    // one.
    await Promise.all([ensureCachedAvatar(URL, "u", "a_x", "full"), clearAvatarDiskCache()]);
    expect(t.files.tree()).toEqual([]);

    // Had the deleted file been remembered, this call would return its old path and leave the
    // folder empty.
    await ensureCachedAvatar(URL, "u", "a_x", "full");
    expect(t.files.tree()).toHaveLength(1);
  });
});

describe("uploading to a presigned address", () => {
  const file = `file://${cacheDir}/a.jpg`;
  // Five characters make five bytes, so a limit of 5 just fits and a limit of 4 is one too small.
  beforeEach(() => t.files.put(file, "12345"));

  it("sends a file of the largest size with its type alone, and refuses a larger one unsent", async () => {
    const sent: unknown[] = [];
    t.transfers.answer(({ method, headers, data }) => {
      sent.push([method, Object.values(headers), data?.length]);
      return { status: 204 };
    });
    await putToPresigned(URL, file, 5);
    await expect(putToPresigned(URL, file, 4)).rejects.toThrow("Файл слишком большой: 5 байт (максимум 4)");
    // A single entry proves that the refused file never reached the network.
    expect(sent).toEqual([["PUT", ["image/jpeg"], 5]]);
  });

  // In the last row the server would accept the upload, but the file does not exist, so the error
  // is about reading it.
  it.each([
    [file, { status: 403 }, "Не удалось загрузить файл в хранилище (HTTP 403)"],
    [file, "timeout", "Не удалось загрузить файл в хранилище: истёк тайм-аут загрузки"],
    [file, "network", "Network request failed"],
    [`${file}.gone`, { status: 200 }, "Не удалось прочитать файл для загрузки: "],
  ] as const)("tells why %s failed at %j", async (path, answer, message) => {
    t.transfers.answer(() => answer);
    await expect(putToPresigned(URL, path, 5)).rejects.toThrow(message);
  });
});
