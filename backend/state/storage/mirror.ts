import type { Row, RowChanges } from "./rowFile";
import { decode, encode, type StoredValue } from "./values";
import { type Container, unwatch, type Watcher, WHOLE, watch, watchable } from "./watching";

const ROOT_ID = 0;

/** What a row says: a key of its container and the value there, or each name and value of a record. */
type Pairs = [key: StoredValue, value: StoredValue][];

interface SavedRow {
  id: number;
  refersTo: Node[];
}

/** A container that is part of the state. It stands on disk once, however many rows refer to it. */
class Node implements Watcher {
  readonly rows = new Map<unknown, SavedRow>();
  references = 0;

  constructor(
    readonly id: number,
    readonly container: Container,
    private readonly mirror: Mirror,
  ) {}

  written(key: unknown): void {
    this.mirror.noteWritten(this, key);
  }

  removed(key: unknown): void {
    this.mirror.noteRemoved(this, key);
  }
}

const isCollection = (container: Container) =>
  container instanceof Map || container instanceof Set || Array.isArray(container);

const keysOf = (container: Container): Iterable<unknown> =>
  isCollection(container) ? container.keys() : [WHOLE];

function put(container: Container, key: unknown, value: unknown): void {
  if (container instanceof Map) container.set(key, value);
  else if (container instanceof Set) container.add(key);
  else Reflect.set(container, String(key), value);
}

function pairsAt(container: Container, key: unknown): [unknown, unknown][] {
  if (container instanceof Map) return [[key, container.get(key)]];
  if (container instanceof Set) return [[key, null]];
  return Array.isArray(container) ? [[key, container[Number(key)]]] : Object.entries(container);
}

interface MirrorEvents {
  changed(): void;
  unstorable(key: unknown): void;
}

/** Knows which rows stand for which part of the state, and turns what has changed there into changes of rows. */
export class Mirror {
  private readonly nodes = new Map<Container, Node>();
  /** New rows get their ids in this order, which is that of the entries in their containers. */
  private readonly unsaved = new Map<Node, Set<unknown>>();
  /** One item for each reference that has gone. */
  private readonly released: Node[] = [];
  private readonly changes: RowChanges = new Map();
  private lastRowId = 0;
  private lastNodeId = ROOT_ID;

  /** Fills `root` from the rows. What they lack, such as a table that was added since, stays as it is. */
  constructor(
    root: object,
    rows: Row[],
    private readonly events: MirrorEvents,
  ) {
    const rootNode = this.addNode(ROOT_ID, root);
    rootNode.references = 1;
    this.load(rootNode, rows);
    for (const node of this.nodes.values()) watch(node.container, node);
    this.noteWritten(rootNode, WHOLE);
  }

  noteWritten(node: Node, key: unknown): void {
    this.unsaved.set(node, (this.unsaved.get(node) ?? new Set()).add(key));
    this.events.changed();
  }

  noteRemoved(node: Node, key: unknown): void {
    this.unsaved.get(node)?.delete(key);
    const row = node.rows.get(key);
    if (!row) return;
    node.rows.delete(key);
    this.dropRow(row);
    this.events.changed();
  }

  /** When `commit` throws, the next call offers the same changes again. */
  save(commit: (changes: RowChanges) => void): void {
    // The loop also meets the containers that are found on the way.
    for (const [node, keys] of this.unsaved) for (const key of keys) this.writeRow(node, key);
    this.unsaved.clear();
    // Only now: a container that has moved has its new reference by this time.
    for (let node = this.released.pop(); node; node = this.released.pop()) this.release(node);
    if (this.changes.size > 0) commit(this.changes);
    this.changes.clear();
  }

  private addNode(id: number, container: Container): Node {
    const node = new Node(id, container, this);
    this.nodes.set(container, node);
    this.lastNodeId = Math.max(this.lastNodeId, id);
    return node;
  }

  private adopt(container: Container): Node {
    const node = this.addNode(this.lastNodeId + 1, container);
    watch(container, node);
    this.unsaved.set(node, new Set(keysOf(container)));
    return node;
  }

  private writeRow(node: Node, rowKey: unknown): void {
    const refersTo: Node[] = [];
    const idOf = (container: Container) => {
      const target = this.nodes.get(container) ?? this.adopt(container);
      target.references++;
      refersTo.push(target);
      return target.id;
    };
    const pairs: Pairs = [];
    for (const [key, given] of pairsAt(node.container, rowKey)) {
      const value = watchable(given);
      if (!Object.is(value, given)) put(node.container, key, value);
      const [storedKey, storedValue] = [encode(key, idOf), encode(value, idOf)];
      if (storedKey === undefined || storedValue === undefined) this.events.unstorable(key);
      pairs.push([storedKey ?? null, storedValue ?? null]);
    }
    const former = node.rows.get(rowKey);
    if (former) for (const target of former.refersTo) this.released.push(target);
    const id = former?.id ?? ++this.lastRowId;
    node.rows.set(rowKey, { id, refersTo });
    this.changes.set(id, { id, container: node.id, json: JSON.stringify(pairs) });
  }

  private dropRow({ id, refersTo }: SavedRow): void {
    this.changes.set(id, undefined);
    for (const target of refersTo) this.released.push(target);
  }

  private release(node: Node): void {
    if (--node.references > 0) return;
    this.nodes.delete(node.container);
    unwatch(node.container);
    for (const row of node.rows.values()) this.dropRow(row);
  }

  private load(rootNode: Node, rows: Row[]): void {
    const unread = new Map<number, Row[]>();
    for (const row of rows) {
      const siblings = unread.get(row.container) ?? [];
      siblings.push(row);
      unread.set(row.container, siblings);
      this.lastRowId = row.id;
    }
    const reached = new Map([[ROOT_ID, rootNode]]);
    for (const node of reached.values()) {
      for (const row of unread.get(node.id) ?? []) this.readRow(node, row, reached);
      unread.delete(node.id);
    }
    // Containers that refer to each other in a circle outlive their last use until the next start.
    for (const { id } of [...unread.values()].flat()) this.changes.set(id, undefined);
  }

  private readRow(node: Node, { id, json }: Row, reached: Map<number, Node>): void {
    const refersTo: Node[] = [];
    const containerOf = (nodeId: number, makeEmpty: () => Container) => {
      const target = reached.get(nodeId) ?? this.addNode(nodeId, watchable(makeEmpty()));
      reached.set(nodeId, target);
      target.references++;
      refersTo.push(target);
      return target.container;
    };
    const { container } = node;
    const pairs = (JSON.parse(json) as Pairs).map((pair) => pair.map((half) => decode(half, containerOf)));
    if (!isCollection(container)) {
      // Defined, not assigned: a field may be called "__proto__".
      Object.defineProperties(container, Object.getOwnPropertyDescriptors(Object.fromEntries(pairs)));
      node.rows.set(WHOLE, { id, refersTo });
      return;
    }
    for (const [key, value] of pairs) {
      put(container, key, value);
      node.rows.set(key, { id, refersTo });
    }
  }
}
