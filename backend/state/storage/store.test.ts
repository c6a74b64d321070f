/*
 * Drives the store against database files in a temporary folder that is made anew for each test.
 * The usual path is to open a store over a root object, change that object like ordinary data,
 * close, and open again over an empty root to see what comes back from disk. Closing has to come
 * before reopening or reading the rows directly, since an open store holds the file's lock. One
 * test counts changed rows on the mirror alone, and the last one sends through a real socket while
 * a commit fails.
 */
import { once } from "node:events";
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { connect, createServer } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, describe, expect, it, onTestFinished, vi } from "vitest";
import { seededRandom } from "../../../tests/support/seededRandom";
import { holdOutput } from "./holdOutput";
import { Mirror } from "./mirror";
import { openRowFile, type Row } from "./rowFile";
import { openStore, type Store } from "./store";

let folder = "";
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "zuna-state-"));
});
afterEach(() => {
  vi.restoreAllMocks();
  rmSync(folder, { recursive: true });
});

const open = (root: object) => openStore(root, folder, () => undefined);
/**
 * A failed save leaves the task waiting, so this resolves only after a commit that went through.
 */
const saved = (store: Store) => new Promise<void>((resolve) => store.afterSaving(resolve));

/**
 * Returns `empty` itself, which opening has filled from the rows. It stays readable after the
 * second close.
 */
function reopened<Root extends object>(store: Store, empty: Root): Root {
  store.close();
  open(empty).close();
  return empty;
}

function rowsOnDisk(): Row[] {
  const file = openRowFile(join(folder, "state.db"));
  const rows = file.readAll();
  file.close();
  return rows;
}

/** Plain data in which the order of Maps and Sets counts. */
function outline(value: unknown): unknown {
  // `toEqual` ignores the order of Maps and Sets and takes `{ a: undefined }` for `{}`. As lists
  // of entries these differ: the first becomes one entry, the second none.
  if (typeof value !== "object" || value === null || Buffer.isBuffer(value)) return value;
  if (value instanceof Map) return { map: [...value].map(outline) };
  if (value instanceof Set) return { set: [...value] };
  return Array.isArray(value) ? value.map(outline) : { record: Object.entries(value).map(outline) };
}

describe("the stored state", () => {
  it.each([1, 2, 3, 4, 5])("is the one in memory after any changes at any depth (seed %i)", async (seed) => {
    const random = seededRandom(seed);
    // Infinity, undefined and bytes have no JSON form and go through the tagged pairs. The string
    // holds a NUL and half a surrogate pair, which must survive as well.
    const scalars = [0, 1.5, Infinity, "", "\0\ud800я", true, null, undefined, Buffer.from([0, 255])];
    const key = () => random.pick(["a", "b", "c", "d"]);
    const fresh = () => random.pick([() => ({}), () => [], () => new Map(), () => new Set()])();
    const value = () => (random.chance(0.5) ? random.pick(scalars) : fresh());
    // A Set has no own enumerable values, so it counts as childless and the walk below ends there.
    const childrenOf = (parent: object): object[] =>
      (parent instanceof Map ? [...parent.values()] : Object.values(parent)).filter(
        (child) => typeof child === "object" && child !== null && !Buffer.isBuffer(child),
      );

    function change(target: object) {
      if (target instanceof Map) {
        if (random.chance(0.02)) target.clear();
        else if (random.chance(0.3)) target.delete(key());
        else target.set(key(), value());
      } else if (target instanceof Set) {
        if (random.chance(0.4)) target.delete(key());
        else target.add(key());
      } else if (Array.isArray(target)) {
        // Unshifting and reversing move containers between indexes, so for a moment one may have
        // lost its old place and not be counted at the new one. Saving must not drop its rows
        // then.
        random.pick([
          () => target.push(value(), value()),
          () => target.unshift(value()),
          () => target.splice(1, 1),
          () => target.reverse(),
          () => Object.assign(target, { 0: value() }),
          () => Object.assign(target, { length: Math.min(target.length, 1) }),
        ])();
      } else Object.assign(target, { [key()]: value() });
    }

    const empty = () => ({ one: new Map(), two: [], three: {} });
    let root = empty();
    // Only the root is new in each run. The file carries over, so later runs build on loaded rows
    // and on ids that continue from them.
    for (let run = 0; run < 10; run++) {
      const store = open(root);
      for (let step = 0; step < 200; step++) {
        let target = random.pick(childrenOf(root));
        while (random.chance(0.8) && childrenOf(target).length > 0) target = random.pick(childrenOf(target));
        change(target);
        // Saving after only some of the steps lets several changes to one container meet in a
        // single commit.
        if (random.chance(0.3)) await saved(store);
      }
      expect(outline(reopened(store, empty()))).toEqual(outline(root));
      root = empty();
    }
  });

  it("takes changes from whoever made a record and still holds it", async () => {
    const root = { calls: new Map<string, { state: string; endedAt?: number }>() };
    const store = open(root);
    const call: { state: string; endedAt?: number } = { state: "ringing" };
    root.calls.set("c", call);
    await saved(store);
    expect(root.calls.get("c")).toBe(call);

    // The record has no such field yet, so this goes through the catcher on its prototype, not
    // through an accessor.
    call.endedAt = 5;
    await saved(store);
    expect(reopened(store, { calls: new Map() }).calls.get("c")).toEqual({ state: "ringing", endedAt: 5 });
  });

  it("throws at the two changes that it could not notice", async () => {
    const list = [1];
    const root: { list: number[]; name?: string } = { list, name: "a" };
    const store = open(root);
    onTestFinished(store.close);
    // The array is frozen when the first save puts its watched copy into the root. Before that,
    // the push would succeed.
    await saved(store);
    expect(() => list.push(2)).toThrow(TypeError);
    expect(Reflect.deleteProperty(root, "name")).toBe(false);
  });

  it("keeps a shared record once, until its last holder lets go", async () => {
    const empty = () => ({ first: new Map<string, object>(), second: new Map<string, object>() });
    const copies = () => rowsOnDisk().filter(({ json }) => json.includes("ciphertext")).length;
    let root = empty();
    let store = open(root);
    const envelope = { payload: "ciphertext" };
    root.first.set("e", envelope);
    root.second.set("e", envelope);
    store.close();
    expect(copies()).toBe(1);

    // Each pass loads afresh, so the count of references is rebuilt from the rows: two before the
    // first delete, one before the second.
    for (const [holder, left] of [["first", 1] as const, ["second", 0] as const]) {
      root = empty();
      store = open(root);
      if (left) expect(root.first.get("e")).toBe(root.second.get("e"));
      root[holder].delete("e");
      store.close();
      expect(copies()).toBe(left);
    }
  });

  it("writes only the rows that changed", () => {
    const root = { queue: new Map(Array.from({ length: 1000 }, (_, id) => [id, { id }])), log: [1, 2, 3] };
    const mirror = new Mirror(root, [], { changed() {}, unstorable() {} });
    mirror.save(() => undefined);
    root.queue.delete(7);
    root.log.push(4);
    let written = 0;
    mirror.save(({ size }) => {
      written = size;
    });
    // Two rows go, the queue's entry for 7 and the record it referred to, and one comes for index
    // 3 of the log.
    expect(written).toBe(3);
  });

  it("starts a table that was added later as empty, and keeps it from then on", () => {
    open({ old: "kept" }).close();
    const root = { old: "", added: new Set<string>() };
    const store = open(root);
    // The set is not watched yet. The save in `close` finds it through the root's row, which is
    // rewritten after every load, and takes in its members then.
    root.added.add("a");
    expect(outline(reopened(store, {}))).toEqual(outline({ old: "kept", added: new Set(["a"]) }));
  });

  it("complains of what is no data", () => {
    expect(open({ onEnd() {} }).close).toThrow('cannot keep "onEnd"');
  });

  it.each([
    ["an older version's", "state.bin", "older version"],
    ["a damaged", "state.db", "cannot be read"],
  ])("refuses %s folder instead of starting over", (_, file, message) => {
    // For `state.bin` its presence is enough to refuse. For `state.db` it is the content that
    // fails.
    writeFileSync(join(folder, file), "not a database ".repeat(100));
    expect(() => open({})).toThrow(message);
  });

  it("belongs to one server at a time", () => {
    onTestFinished(open({}).close);
    expect(() => open({})).toThrow("another server");
  });
});

it("a socket says nothing while the disk refuses, and all of it afterwards", async () => {
  const root = { members: new Set(["removed"]) };
  const lines: string[] = [];
  const store = openStore(root, folder, (line) => lines.push(line));
  // The save that follows opening must be over, or it would use up the single failure planned
  // below.
  await saved(store);
  // Taken before the spy is in place, so the failing call still runs the real method. Its commit
  // throws before the changes are cleared, which leaves them for the retry.
  const { save } = Mirror.prototype;
  vi.spyOn(Mirror.prototype, "save").mockImplementationOnce(function (this: Mirror) {
    save.call(this, () => {
      throw new Error("disk full");
    });
  });
  const server = createServer((socket) => {
    holdOutput(socket, store);
    socket.end("done");
    // Comes after the answer but in the same turn, so the answer has to wait for this change too.
    root.members.delete("removed");
  });
  onTestFinished(() => void server.close());
  const path = join(folder, "socket");
  await once(server.listen(path), "listening");

  await once(connect(path), "data");
  expect(lines).toEqual([expect.stringContaining("disk full")]);
  expect(Mirror.prototype.save).toHaveBeenCalledTimes(2);
  // Closing saves again, so the calls are counted before this. The member given here would remain
  // if the field were not loaded, so a size of 0 shows that the emptied set came from disk.
  expect(reopened(store, { members: new Set(["not loaded"]) }).members.size).toBe(0);
});
