export interface Subscription {
  remove(): void;
}

export interface Listeners<Value> {
  add(listener: (value: Value) => void): Subscription;
  /** In the order of registration. One that throws is logged and does not keep the rest from hearing. */
  emit(value: Value): void;
}

export function createListeners<Value>(): Listeners<Value> {
  const entries = new Set<{ listener: (value: Value) => void }>();
  return {
    add(listener) {
      const entry = { listener };
      entries.add(entry);
      return { remove: () => void entries.delete(entry) };
    },
    emit(value) {
      for (const entry of [...entries]) {
        try {
          if (entries.has(entry)) entry.listener(value);
        } catch (error) {
          console.error("[platform] a listener failed", error);
        }
      }
    },
  };
}
