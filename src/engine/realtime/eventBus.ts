/*
 * Passes server events to handlers registered by type, and keeps one failing handler from stopping
 * the others. Registration fills a map of handler sets, which emitting copies before it calls
 * anyone. A second set remembers the types already reported as unhandled, until a reset clears
 * both.
 */
import { diagLog } from "../../foundation/diagnostics/diagLog";
import { isRecord } from "../../foundation/json";
import type { RealtimeEvent } from "../../wire/hub";

export type RealtimeEventOf<Type extends RealtimeEvent["type"]> = Extract<RealtimeEvent, { type: Type }>;

export interface EventBus {
  /** Returns the function that removes the handler. */
  on<Type extends RealtimeEvent["type"]>(
    type: Type,
    handler: (event: RealtimeEventOf<Type>) => void,
  ): () => void;
  /** Takes what the server sent, which may be of a type that only a newer build knows. */
  emit(event: unknown): void;
  reset(): void;
}

type Handler = (event: never) => void;

export function createEventBus(reportUnhandled: (text: string) => void): EventBus {
  const handlersByType = new Map<string, Set<Handler>>();
  const reportedTypes = new Set<string>();

  function reportOnce(type: string) {
    if (reportedTypes.has(type)) return;
    reportedTypes.add(type);
    reportUnhandled(`неизвестное событие ${type} — отброшено`);
  }

  return {
    on(type, handler) {
      const handlers = handlersByType.get(type) ?? new Set();
      handlersByType.set(type, handlers.add(handler));
      // After a reset this deletes from a set the map no longer holds, so a late unsubscribe
      // cannot remove newer registrations.
      return () => void handlers.delete(handler);
    },

    emit(event) {
      if (!isRecord(event) || typeof event.type !== "string") return;
      // The copy keeps this round fixed: a handler removed during it still gets the event.
      const handlers = [...(handlersByType.get(event.type) ?? [])];
      // A type whose handlers have all unsubscribed leaves an empty set and counts as unhandled
      // too.
      if (handlers.length === 0) reportOnce(event.type);
      for (const handler of handlers) {
        try {
          // The handler was registered for this very type.
          handler(event as never);
        } catch (error) {
          console.warn(`[realtime] обработчик ${event.type} упал:`, error);
        }
      }
    },

    reset() {
      handlersByType.clear();
      reportedTypes.clear();
    },
  };
}

export const { on, emit } = createEventBus((text) => diagLog("realtime", text));
