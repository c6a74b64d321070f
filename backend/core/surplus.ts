/** This many characters may wait for a device from one sender: some fifteen thousand messages. */
const MAX_WAITING_LENGTH = 2 ** 25;
/** An item takes about this much beside its payload, so a flood of empty ones counts too. */
const HEAD_LENGTH = 1024;
/** Adding up a queue costs more than adding to it, so it is done once for so many items. */
const ITEMS_PER_COUNT = 100;

interface Sent {
  /** What names no sender always stays. */
  senderId?: string;
  encryptedPayload?: string;
}

const lengthOf = (payload = "") => HEAD_LENGTH + payload.length;

/** For after each addition to a queue. Whoever floods it pushes out their own oldest items, and nobody else's. */
export function dropSurplus<Item>(queue: Map<string, Item>, contentOf: (item: Item) => Sent): void {
  if (queue.size % ITEMS_PER_COUNT !== 0) return;
  const lengthBySender = new Map<string, number>();
  for (const item of queue.values()) {
    const { senderId, encryptedPayload } = contentOf(item);
    if (senderId)
      lengthBySender.set(senderId, (lengthBySender.get(senderId) ?? 0) + lengthOf(encryptedPayload));
  }
  for (const [id, item] of queue) {
    const { senderId = "", encryptedPayload } = contentOf(item);
    const length = lengthBySender.get(senderId) ?? 0;
    if (length <= MAX_WAITING_LENGTH) continue;
    queue.delete(id);
    lengthBySender.set(senderId, length - lengthOf(encryptedPayload));
  }
}
