/*
 * Checks the shared media code in three layers: finding links and naming their hosts, laying out
 * months, and loading pages through the list store. The first two call pure functions on fixed
 * input. The loading tests first receive messages into a fresh history and then read them back, so
 * there a message's number doubles as its time of sending.
 */
import { describe, expect, it, vi } from "vitest";
import { incoming, range, receive, withFreshHistory } from "../../../tests/support/chatHistory";
import { aDescriptor, aMessage } from "../../../tests/support/messages";
import { chatDbHandle } from "../../chatdata/db/handle";
import type { MediaKind } from "../../content/envelope/payloads";
import { fromMarkdown } from "../../content/richText";
import { extractLinks, linkHost } from "./links";
import { fractionOfMonth, gridLayout, monthAtFraction, railYearMarks, shouldShowRail } from "./monthLayout";
import { buildMonthBuckets, monthKey, monthStart } from "./months";
import { createSharedListStore } from "./sharedListStore";
import { loadSharedCounts, loadSharedPage, loadSharedTimeline } from "./sharedMediaLoading";
import { buildSharedRows, gridRowOffsets, headerIndexOf } from "./sharedRows";

describe("links", () => {
  it.each([
    ["www.Example.com and again www.Example.com", ["https://www.Example.com"]],
    ["[one **two**](https://a.org) http://b.org", ["https://a.org", "http://b.org"]],
    ["```\nhttps://code.org\n```", []],
    ["[write](mailto:a@b.org) https://", []],
  ])("are found in %j", (markup, links) => {
    expect(extractLinks(fromMarkdown(markup))).toEqual(links);
  });

  it.each([
    ["HTTPS://WWW.Example.com:8080/a?b#c", "example.com"],
    ["https://bank.com@evil.org/", "evil.org"],
    ["https://bank.com:443@a@evil.org:1", "evil.org"],
    ["https://evil.org\\@bank.com", "evil.org"],
    ["https://evil.org?@bank.com", "evil.org"],
    ["https://bank.com@[::1]:80", "[::1]"],
  ])("name the host that %s opens", (url, host) => {
    expect(linkHost(url)).toBe(host);
    // The same table is held against the platform's own URL parser, so the host a user reads
    // cannot differ from the one the link leads to.
    expect(new URL(url).hostname.replace("www.", "")).toBe(host);
  });
});

describe("months", () => {
  const metrics = { header: 36, tile: 120 };
  const [march, january] = [2024 * 12 + 2, 2024 * 12];
  // Four times in March, the last one exactly at its start, then the last and the first
  // millisecond of January. February stays empty, so no bucket or header may appear for it.
  const times = [4, 3, 2, 0]
    .map((ms) => monthStart(march) + ms)
    .concat(monthStart(january + 1) - 1, monthStart(january));
  const entries = times.map((sentAt, dbId) => ({ message: aMessage("m", { sentAt, dbId }), links: [] }));
  // The times go in oldest first, which shows that the buckets do not depend on the order of their
  // input.
  const layout = gridLayout(buildMonthBuckets(times.toReversed()), 3, metrics);

  it("begin at local midnight", () => {
    expect(monthStart(march)).toBe(new Date(2024, 2, 1).getTime());
    expect(times.map(monthKey)).toEqual([march, march, march, march, january, january]);
  });

  it("stand in the loaded grid exactly where the layout of the whole history has them", () => {
    const rows = buildSharedRows(entries, 3);
    expect(rows.map(({ key }) => key)).toEqual([`h:${march}`, "t:0", "t:3", `h:${january}`, "t:4"]);
    // March takes a header of 36 and two rows of 120 for its four tiles, so January starts at 276.
    // January's own header and single row add 156, which makes 432 in all.
    expect(gridRowOffsets(rows, metrics).offsets[headerIndexOf(rows, january)]).toBe(276);
    expect(layout).toMatchObject({ months: [{ offset: 0 }, { offset: 276 }], total: 432 });
  });

  it("are found along the rail", () => {
    // A viewport of 100 leaves 432 - 100 = 332 to scroll. Half of that is 166, still in March; the
    // end, 332, lies past 276 and so in January. A fraction below 0 counts as the top.
    expect([-1, 0.5, 1].map((fraction) => monthAtFraction(layout, 100, fraction))).toEqual([
      march,
      march,
      january,
    ]);
    expect(fractionOfMonth(layout, 100, january)).toBe(276 / 332);
    // The content of 432 is exactly three viewports of 144, which is not yet enough for a rail; at
    // 143 it is more than three. A viewport of 0 gets no rail either.
    expect([144, 143, 0].map((viewport) => shouldShowRail(layout, viewport))).toEqual([false, true, false]);
  });

  it("mark no year that would touch the mark before it", () => {
    // The one entry of 2025 takes 156, so 2024 would be marked at 156 / 24128, far less than 0.06
    // below the first mark. 2023 starts at 12192, about halfway down, and keeps its mark.
    const buckets = [2025, 2024, 2023].map((year, n) => ({ key: year * 12, count: n === 0 ? 1 : 300 }));
    const marks = railYearMarks(gridLayout(buckets, 3, metrics), 100, 0.06);
    expect(marks.map(({ year }) => year)).toEqual([2025, 2023]);
  });
});

describe("loading", () => {
  withFreshHistory();
  const media = (n: number, kind: MediaKind = "photo") =>
    incoming(n, { kind: "media", body: "", media: aDescriptor(kind) });
  const inCode = (n: number) => incoming(n, fromMarkdown("```\nhttps://code.org\n```"));

  it("sorts messages into the categories", async () => {
    const kinds = ["photo", "video", "file", "audio", "voice", "videoNote"] as const;
    await receive(
      ...kinds.map((kind, n) => media(n, kind)),
      inCode(7),
      incoming(8, { body: "www.a.org www.b.org" }),
    );
    // Voice messages and video notes fall into no category, the address inside a code block is no
    // link, and message 8 counts once despite its two links.
    expect(await loadSharedCounts("chat")).toEqual({ media: 2, files: 2, links: 1 });
    expect(await loadSharedTimeline("chat", "links")).toEqual([{ key: monthKey(8), count: 1 }]);
  });

  it("leads on from a page of links that holds none", async () => {
    await receive(incoming(1, { body: "www.a.org" }), inCode(2), inCode(3));
    // Messages 3 and 2 fill the page of two but hold no links, so the cursor must come from the
    // rows read and not from the entries kept.
    const first = await loadSharedPage("chat", "links", undefined, 2);
    expect(first.entries).toEqual([]);
    const second = await loadSharedPage("chat", "links", first.next, 2);
    expect(second).toMatchObject({ entries: [{ links: ["https://www.a.org"] }], next: null });
  });

  async function listOf(count: number) {
    await receive(...range(1, count).map((n) => media(n)));
    const list = createSharedListStore("chat", "media", 2).getState;
    // A new store has no cursor and counts as loading, so loadMore would do nothing before this
    // first read.
    await list().reload();
    return { list, times: () => list().entries.map(({ message }) => message.sentAt) };
  }

  it("keeps its depth through a reload, which overtakes a page on its way", async () => {
    const { list, times } = await listOf(7);
    await list().loadMore();
    // Four entries are loaded when both start. The reload starts last, so it wins and reads four
    // again; the six entries of the overtaken page are dropped.
    await Promise.all([list().loadMore(), list().reload()]);
    expect([times(), list().loading]).toEqual([[7, 6, 5, 4], false]);
  });

  it("loads through a time, and no further than it must", async () => {
    const { list, times } = await listOf(700);
    // Pages of 300 follow the first two entries. The first ends at 399 itself, which is not yet
    // earlier than the time asked for, so a second one is read down to 99.
    await list().loadThrough(399);
    expect(times()).toEqual(range(99, 700).reverse());
  });

  it("stays as it was when a read fails", async () => {
    const { list, times } = await listOf(3);
    // Set up after the first reload, so that the one rejected read is the one loadMore makes.
    vi.spyOn(await chatDbHandle(), "getMediaMessages").mockRejectedValueOnce(new Error("locked"));
    await list().loadMore();
    expect([times(), list().loading]).toEqual([[3, 2], false]);
  });
});
