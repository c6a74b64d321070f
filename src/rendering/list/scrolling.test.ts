/*
 * Checks, on a fake clock, when a scroll request resolves and which rows are reported as visible.
 * No list is rendered: the host is a set of plain functions that record what is asked for and hand
 * over the rows a test puts on screen. The expected times are exact, because the clock moves only
 * when a test advances it. The last table checks the geometry of a single row.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { aMessage } from "../../../tests/support/messages";
import { buildThreadItems, type ThreadItem } from "../../chatdata/thread/threadItems";
import { threadItemKey } from "../../chatdata/thread/threadLookup";
import { isOnScreen } from "./listGeometry";
import { createMessageScroller, type ScrollerHost } from "./messageScroller";
import { createVisibleRows } from "./visibleRows";

const messages = [1, 2, 3, 4].map((n) => aMessage(`m${n}`, { sentAt: n }));
/**
 * The rows run newest first: m4, m3, the unread divider, then m2. The slices below count on that.
 */
const items = buildThreadItems(messages, { senderId: "anna", msgId: "m3" });

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

describe("scrolling to a message", () => {
  function scrollerWith(overrides: Partial<ScrollerHost> = {}) {
    const scrollToRow = vi.fn<ScrollerHost["scrollToRow"]>(async () => undefined);
    const host = {
      items: () => items,
      scrollToRow,
      hasArrived: () => true,
      goOnToEnd: vi.fn(),
      onSettled: vi.fn(),
      ...overrides,
    };
    // The spy is returned even when a case brings its own scrollToRow, and then it counts no
    // calls.
    return { ...createMessageScroller(host), scrollToRow };
  }

  async function msUntil(settled: Promise<void>): Promise<number> {
    const start = Date.now();
    // The time is taken as the promise resolves. Read after the advance, it would be 5000 in every
    // case.
    const end = settled.then(() => Date.now());
    await vi.advanceTimersByTimeAsync(5000);
    return (await end) - start;
  }

  // The last two columns are the milliseconds until the promise resolves and the calls the spy
  // sees. Four calls are the first scroll and three retries.
  it.each([
    ["at once outside the window", "far", {}, 0, 0],
    ["when the list has settled", "m1", {}, 450, 1],
    ["after three retries that do not arrive", "m1", { hasArrived: (): boolean => false }, 810, 4],
    [
      "even when the list never comes to rest",
      "m1",
      { hasArrived: (): boolean => false, scrollToRow: () => new Promise<void>(() => undefined) },
      2010,
      0,
    ],
    ["at once when the list refuses", "m1", { scrollToRow: () => Promise.reject(new Error("no")) }, 0, 0],
  ])("resolves %s", async (_, msgId, host, ms, scrolls) => {
    vi.spyOn(console, "warn").mockImplementation(() => undefined);
    const scroller = scrollerWith(host);
    expect(await msUntil(scroller.scrollToMessage("anna", msgId))).toBe(ms);
    expect(scroller.scrollToRow).toHaveBeenCalledTimes(scrolls);
    expect(scroller.isBusy()).toBe(false);
  });

  it("does not jump into a glide that outlasts the settle time", async () => {
    const endsAt = Date.now() + 800;
    const scroller = scrollerWith({ hasArrived: () => Date.now() >= endsAt });
    // The row arrives at 800 ms, well after the 450 at which a quick scroll has settled, so a
    // second call before then would cut the glide short.
    scroller.scrollToRow.mockImplementation(() => new Promise((rest) => setTimeout(rest, 800)));
    expect(await msUntil(scroller.scrollToMessage("anna", "m1"))).toBe(810);
    expect(scroller.scrollToRow).toHaveBeenCalledOnce();
  });

  it("resolves when the row has gone before a retry", async () => {
    let rows = items;
    const scroller = scrollerWith({ items: () => rows, hasArrived: () => false });
    const settled = scroller.scrollToMessage("anna", "m1");
    // With its row still there, such a request goes on retrying until 810 ms, as in the table
    // above.
    rows = [];
    expect(await msUntil(settled)).toBe(450);
  });

  it("resolves a request that a later one replaces, and that one when the list goes away", async () => {
    const scroller = scrollerWith();
    const first = scroller.scrollToMessage("anna", "m3", { withUnreadDivider: true, viewPosition: 0.9 });
    const second = scroller.scrollToMessage("anna", "m2", { withUnreadDivider: true });
    await first;
    expect(scroller.isBusy()).toBe(true);
    scroller.stop();
    await second;
    expect(vi.getTimerCount()).toBe(0);
    // The divider stands at m3, so that request goes to the divider. m2 has none, and is scrolled
    // to by its own key at the default position.
    expect(scroller.scrollToRow.mock.calls).toEqual([
      ["unread-divider", 0.9, false],
      ["anna:m2", 0.5, false],
    ]);
  });
});

describe("the visible rows", () => {
  function watch() {
    let onScreen: ThreadItem[] = [];
    const reports: ThreadItem[][] = [];
    const anchors: (number | null)[] = [];
    const { look } = createVisibleRows({
      rowsOnScreen: () => onScreen,
      onVisibleChange: (visible) => reports.push(visible),
      onAnchorChange: (sentAt) => anchors.push(sentAt),
    });
    function show(rows: ThreadItem[], forMs: number) {
      onScreen = rows;
      look();
      vi.advanceTimersByTime(forMs);
    }
    return { show, look, reports, anchors };
  }

  it("are those that stayed for a quarter of a second, and none that flew past", () => {
    const { show, reports } = watch();
    show(items.slice(0, 2), 200);
    // m4 left after 200 ms and is not reported. m3 has been there from the start and counts at
    // 250; the divider came at 200 and counts at 450.
    show(items.slice(1, 3), 1000);
    expect(reports.map((rows) => rows.map(threadItemKey))).toEqual([
      ["anna:m3"],
      ["anna:m3", "unread-divider"],
    ]);
  });

  it("are reported after a wrong clock was put back", () => {
    const { show, reports } = watch();
    show(items.slice(0, 1), 0);
    // The row now seems to have appeared an hour in the future. Unless that is corrected, 1000 ms
    // are not enough to report it.
    vi.setSystemTime(Date.now() - 3_600_000);
    show(items.slice(0, 1), 1000);
    expect(reports).toEqual([items.slice(0, 1)]);
  });

  it("are reported again in their new form, and on request", () => {
    const { show, look, reports } = watch();
    const edited = buildThreadItems([{ ...messages[3]!, body: "new" }]).slice(0, 1);
    show(items.slice(0, 1), 250);
    // The key is the same, so the row keeps its 250 ms and is reported at once; the new object
    // makes it a change.
    show(edited, 0);
    look();
    look({ reportUnchanged: true });
    expect(reports).toEqual([items.slice(0, 1), edited, edited]);
  });

  it("name the time of the middle message, once for each change", () => {
    const { show, anchors } = watch();
    show(items, 250);
    // m2 is the middle message here too, so no time is added. The divider alone has no message,
    // which gives null.
    show(items.slice(1, -1), 250);
    show(items.slice(2, 3), 250);
    expect(anchors).toEqual([2, null]);
  });

  it.each([
    ["half a row", { y: -20, h: 40 }, true],
    ["less than half a row", { y: 781, h: 40 }, false],
    ["a text three screens long that fills the screen", { y: -1600, h: 2400 }, true],
    ["the first lines of such a text", { y: 700, h: 2400 }, false],
  ])("count %s: %j is %s", (_, frame, visible) => {
    // The screen runs from 0 to 800. A row of 40 shows 20 at -20, but only 19 at 781. The long
    // text shows just a third of itself at -1600, yet covers the whole screen.
    expect(isOnScreen(frame, 0, 800)).toBe(visible);
  });
});
