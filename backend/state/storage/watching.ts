// Lets ordinary Maps, Sets, records and arrays report their own changes. All but arrays are fitted out in
// place rather than wrapped, so `===` holds and whoever made an object or still holds it changes the real one.

export type Container = Map<unknown, unknown> | Set<unknown> | unknown[] | object;

/** The key is that of a Map, the member of a Set, or the index of an array. A record has only `WHOLE`. */
export interface Watcher {
  written(key: unknown): void;
  removed(key: unknown): void;
}

export const WHOLE = null;

const watchers = new WeakMap<object, Watcher>();

class WatchedMap extends Map<unknown, unknown> {
  override set(key: unknown, value: unknown): this {
    watchers.get(this)?.written(key);
    return super.set(key, value);
  }
  override delete(key: unknown): boolean {
    watchers.get(this)?.removed(key);
    return super.delete(key);
  }
  override clear(): void {
    for (const key of this.keys()) this.delete(key);
  }
}

class WatchedSet extends Set<unknown> {
  override add(member: unknown): this {
    if (!this.has(member)) watchers.get(this)?.written(member);
    return super.add(member);
  }
  override delete(member: unknown): boolean {
    watchers.get(this)?.removed(member);
    return super.delete(member);
  }
  override clear(): void {
    for (const member of this) this.delete(member);
  }
}

const VALUES = Symbol("values");

interface WatchedRecord {
  [VALUES]: Record<string, unknown>;
}

/** Records share the accessors of a field name. The limit is for records whose names come from requests. */
const accessors = new Map<string, PropertyDescriptor>();
const MAX_SHARED_ACCESSORS = 2000;

function accessorFor(name: string): PropertyDescriptor {
  const accessor = accessors.get(name) ?? {
    enumerable: true,
    // Nothing would report a `delete`, so it throws. Assigning `undefined` does the same job.
    configurable: false,
    get(this: WatchedRecord) {
      return this[VALUES][name];
    },
    set(this: WatchedRecord, value: unknown) {
      if (this[VALUES][name] !== value) watchers.get(this)?.written(WHOLE);
      this[VALUES][name] = value;
    },
  };
  if (accessors.size < MAX_SHARED_ACCESSORS) accessors.set(name, accessor);
  return accessor;
}

function addField(record: WatchedRecord, name: string, value: unknown): void {
  record[VALUES][name] = value;
  Object.defineProperty(record, name, accessorFor(name));
}

/** An assignment to a field that a record does not have yet goes to its prototype, which is this. */
const NEW_FIELD_CATCHER = new Proxy(
  {},
  {
    set(_, name, value, record: WatchedRecord) {
      if (typeof name !== "string") return false;
      addField(record, name, value);
      watchers.get(record)?.written(WHOLE);
      return true;
    },
  },
);

/** It has no `__proto__` to trip over, and unlike `Object.create(null)` it keeps V8's compact layout. */
const NO_FIELDS = Object.create(null);

const isWatchedRecord = (value: object): value is WatchedRecord => Object.hasOwn(value, VALUES);

function fitRecord(record: object): void {
  if (isWatchedRecord(record) || Object.isFrozen(record)) return;
  Object.defineProperty(record, VALUES, { value: Object.create(NO_FIELDS) });
  for (const [name, value] of Object.entries(record)) addField(record as WatchedRecord, name, value);
  Object.setPrototypeOf(record, NEW_FIELD_CATCHER);
}

/** By the array as it was handed in, and by the watched one itself. */
const watchedArrays = new WeakMap<unknown[], unknown[]>();

/**
 * Nothing can report `list[i] = x` in place, so a watched copy takes the array's place in the state.
 * The original is frozen: whoever still holds it gets an error instead of a change that is never saved.
 */
function watchedArray(original: unknown[]): unknown[] {
  const known = watchedArrays.get(original);
  if (known) return known;
  const watched: unknown[] = new Proxy([...original], {
    set(items, name, value) {
      const watcher = watchers.get(watched);
      if (name !== "length") watcher?.written(Number(name));
      else for (let index = value; index < items.length; index++) watcher?.removed(index);
      return Reflect.set(items, name, value);
    },
    deleteProperty(items, name) {
      watchers.get(watched)?.removed(Number(name));
      return Reflect.deleteProperty(items, name);
    },
  });
  watchedArrays.set(Object.freeze(original) as unknown[], watched).set(watched, watched);
  return watched;
}

/** What has to stand in the state in place of `value`. */
export const watchable = <T>(value: T): T | unknown[] => (Array.isArray(value) ? watchedArray(value) : value);

export const isPlainRecord = (value: object): boolean =>
  isWatchedRecord(value) || Object.getPrototypeOf(value) === Object.prototype;

export function watch(container: Container, watcher: Watcher): void {
  if (container instanceof Map) Object.setPrototypeOf(container, WatchedMap.prototype);
  else if (container instanceof Set) Object.setPrototypeOf(container, WatchedSet.prototype);
  else if (!Array.isArray(container)) fitRecord(container);
  watchers.set(container, watcher);
}

export function unwatch(container: Container): void {
  watchers.delete(container);
}
