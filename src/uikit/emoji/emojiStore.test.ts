/*
 * Runs the emoji store over stored preferences as a newly started app would, covering early picks,
 * failed reads, damaged values and the filter for what a device can draw. Each test calls start,
 * which fills the storage before anything loads. Writes are awaited by polling, as a pick does not
 * wait for them.
 */
import { expect, it, vi } from "vitest";

/** The store of a freshly started app, over these stored values. */
async function start(recent = "", tones = "") {
  // The store lives in its module, so the modules are reset and then imported dynamically. A
  // static import would keep the state of an earlier test, and a platform object other than the
  // one the new store uses.
  vi.resetModules();
  const { testPlatform } = await import("../../platform/testing");
  const { getItem, setItem } = await import("../../platform/keyValueStore");
  const { EMOJI_RECENT_KEY, EMOJI_TONES_KEY, useEmojiStore } = await import("./emojiStore");
  await setItem(EMOJI_RECENT_KEY, recent);
  await setItem(EMOJI_TONES_KEY, tones);
  const read = async (key: string) => JSON.parse((await getItem(key)) || "null");
  const stored = async () => ({ recent: await read(EMOJI_RECENT_KEY), tones: await read(EMOJI_TONES_KEY) });
  return { testPlatform, emoji: useEmojiStore.getState, stored };
}

it("adds a pick made before the prefs were read to them, in memory and in storage", async () => {
  const { emoji, stored } = await start('["🐻","👍🏽"]', '{"👋":"👋🏿"}');
  // The stored list already holds this glyph in second place, so the merge must move it to the
  // front and not list it twice.
  emoji().pick("👍🏽", "👍");
  await emoji().load();
  const prefs = { recent: ["👍🏽", "🐻"], tones: { "👋": "👋🏿", "👍": "👍🏽" } };
  expect(emoji()).toMatchObject(prefs);
  await expect.poll(stored).toEqual(prefs);
});

it("keeps the stored picks when they could not be read at first", async () => {
  const { emoji, stored, testPlatform } = await start('["🐻"]', '{"👋":"👋🏿"}');
  vi.spyOn(console, "warn").mockImplementation(() => {});
  testPlatform.kv.fail(new Error("disk I/O error"));
  await emoji().load();
  // Picked while storage still fails, so it can only be held in memory. The next pick, made once
  // storage works, must save both along with the stored 🐻.
  emoji().pick("👍");
  testPlatform.kv.fail(null);
  emoji().pick("🎉");
  await expect.poll(stored).toEqual({ recent: ["🎉", "👍", "🐻"], tones: { "👋": "👋🏿" } });
});

it("keeps the last 32 picks, each once", async () => {
  const { emoji } = await start();
  // Picks 0 to 32, which is 33 in all, so the oldest, "0", falls out and "1" becomes the last.
  // Picking "5" again only moves it to the front, and the length stays 32.
  for (let pick = 0; pick < 33; pick++) emoji().pick(String(pick));
  emoji().pick("5");
  expect(emoji().recent).toHaveLength(32);
  expect([emoji().recent[0], emoji().recent.at(-1)]).toEqual(["5", "1"]);
});

// The rows go from single bad entries, which are dropped one by one, through values of the wrong
// shape to text that is not JSON.
it.each([
  ['[1,"🐻"]', '{"👋":7}', ["🐻"]],
  ['{"0":"🐻"}', '["🐻"]', []],
  ["[", "{", []],
])("passes over what is damaged in %s and %s", async (recent, tones, kept) => {
  const { emoji } = await start(recent, tones);
  await emoji().load();
  expect([emoji().recent, emoji().tones]).toEqual([kept, {}]);
});

it("offers eight groups, spelt as keyboards spell them and with five tones at most", async () => {
  const { emoji } = await start();
  await emoji().load();
  const groups = emoji().groups ?? [];
  const items = groups.flatMap((group) => group.items);
  expect(groups.map(({ id }) => id).join()).toBe("people,nature,food,activity,travel,objects,symbols,flags");
  expect(items.map((item) => item.emoji)).toEqual(expect.arrayContaining(["👍", "❤️", "1️⃣", "🇷🇺", "❤️‍🔥"]));
  // Every item has either no tones or exactly five.
  expect(new Set(items.map(({ tones }) => tones?.length))).toEqual(new Set([undefined, 5]));
});

it("offers only what the device can draw, and tones only when it can draw them all", async () => {
  const { emoji, testPlatform } = await start();
  const waves = ["👋🏻", "👋🏼", "👋🏽", "👋🏾", "👋🏿"];
  // Only 👋 comes with all its tones. 👍 has one of them and so loses it, and 👎🏻 is named without
  // its base, so 👎 is left out altogether.
  const filterRenderable = vi.fn(async () => ["👋", ...waves, "👍", "👍🏻", "👎🏻"]);
  testPlatform.native.set("EmojiSupport", { filterRenderable });
  // Two loads at the same time must share one run, so the native module is asked just once.
  await Promise.all([emoji().load(), emoji().load()]);
  expect(emoji().groups).toEqual([{ id: "people", items: [{ emoji: "👋", tones: waves }, { emoji: "👍" }] }]);
  expect(filterRenderable).toHaveBeenCalledOnce();
});
