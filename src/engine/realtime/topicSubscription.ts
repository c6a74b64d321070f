import { bestEffort } from "../../foundation/async/bestEffort";

interface TopicWatch {
  watch(topic: string): Promise<void>;
  unwatch(): Promise<void>;
  /** Names the kind of topic in the log. */
  tag: string;
}

/** One watched topic of a kind, shared by the screens that need it. The server holds no more than one. */
export interface TopicSubscription {
  /** Another topic replaces the current one, and takes over its holders. */
  acquire(topic: string, holder: string): void;
  release(holder: string): void;
  current(): string | undefined;
  /** A watch lives and dies with its connection. */
  resubscribe(): void;
  /** Forgets the topic and its holders without telling the server. */
  reset(): void;
}

export function createTopicSubscription({ watch, unwatch, tag }: TopicWatch): TopicSubscription {
  const holders = new Set<string>();
  let current: string | undefined;

  function sendWatch() {
    if (current === undefined) return;
    bestEffort(watch(current), `[realtime] watch ${tag}:`);
  }

  return {
    acquire(topic, holder) {
      holders.add(holder);
      if (topic === current) return;
      current = topic;
      sendWatch();
    },
    release(holder) {
      holders.delete(holder);
      if (holders.size > 0 || current === undefined) return;
      current = undefined;
      bestEffort(unwatch(), `[realtime] unwatch ${tag}:`);
    },
    current: () => current,
    resubscribe: sendWatch,
    reset() {
      current = undefined;
      holders.clear();
    },
  };
}
