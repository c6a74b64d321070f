// What the device keeps, such as a list or a setting, is read, changed and written through this file. So a read that
// failed never counts as an empty one, and nothing is written over what has not been read.

import { createSerialQueue } from "../platform/serialQueue";
import { createRetries } from "./async/retries";
import { StayOverError } from "./errors/stayOverError";
import { parseJson } from "./json";

/** Where one value lies, as text. Nothing else may write there. */
export interface Place {
  /** For the log. */
  name: string;
  read(): Promise<string | null>;
  write(text: string): Promise<unknown>;
}

/**
 * A function of the old value. It may run twice, so ids, times and effects are made outside it. To change nothing, it
 * returns what it was given.
 */
export type Change<Value> = (value: Value) => Value;

/** What the storage has failed is logged and tried again, so a caller need not wait for either promise. */
export interface Kept<Value> {
  /** Until the first read, this is an empty value with the changes made so far. */
  readonly known: Value;
  /** Fails while nothing could be read yet. */
  read(): Promise<Value>;
  /** Changes what is known at once. Completes when that is stored, and fails when the first attempt does. */
  change(change: Change<Value>): Promise<void>;
}

const RETRY = "storage";

/**
 * `parse` is given what is stored: undefined when that is nothing, and the bare text when it is not JSON. `show` hears of
 * each new value. A place that fails with a `StayOverError` is not asked again.
 */
export function keepValue<Value>(
  place: Place,
  parse: (stored: unknown) => Value,
  show: (value: Value) => void = () => undefined,
): Kept<Value> {
  const inTurn = createSerialQueue();
  const retries = createRetries();
  let known = parse(undefined);
  let isStored = true;
  /** These were made before the first read, and are made again on what that brings. */
  let early: Change<Value>[] | undefined = [];

  function learn(value: Value): void {
    if (value === known) return;
    known = value;
    show(value);
  }

  async function load(): Promise<void> {
    if (!early) return;
    const text = (await place.read()) ?? undefined;
    const content = parseJson(text);
    const stored = parse(content === undefined ? text : content);
    const value = early.reduce((before, change) => change(before), stored);
    isStored = value === stored;
    early = undefined;
    learn(value);
  }

  async function read(): Promise<Value> {
    await load();
    if (!isStored) void run(store);
    return known;
  }

  async function store(): Promise<void> {
    await load();
    if (!isStored) {
      // A change during the write makes this false again.
      isStored = true;
      await place.write(JSON.stringify(known)).catch((error: unknown) => {
        isStored = false;
        throw error;
      });
    }
    retries.forget(RETRY);
  }

  function run<T>(work: () => Promise<T>): Promise<T> {
    const done = inTurn(work);
    done.catch((error: unknown) => {
      if (error instanceof StayOverError) return;
      console.warn(`[storage] ${place.name}:`, error);
      retries.later(RETRY, () => void run(store));
    });
    return done;
  }

  return {
    get known() {
      return known;
    },

    read: () => (early ? run(read) : Promise.resolve(known)),

    change(change) {
      const changed = change(known);
      early?.push(change);
      if (changed !== known) isStored = false;
      learn(changed);
      return run(store);
    },
  };
}
