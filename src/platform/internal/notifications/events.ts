/*
 * Hands a reported event first to the layer's own listeners, then to the foreground handlers while
 * the app is active, or else to the single background handler.
 */
import { currentAppState } from "../appState";
import { createListeners } from "../listeners";
import type { NotificationEvent } from "./records";

export type NotificationHandler = (event: NotificationEvent) => Promise<void>;

const foreground = new Set<NotificationHandler>();
let background: NotificationHandler | undefined;

/** For the layer's own notifications: hears every event, in any state of the app. */
export const notificationEvents = createListeners<NotificationEvent>();

export function addForegroundHandler(handler: NotificationHandler): () => void {
  foreground.add(handler);
  return () => foreground.delete(handler);
}

/**
 * A later call replaces the earlier handler.
 */
export function setBackgroundHandler(handler: NotificationHandler): void {
  background = handler;
}

export async function reportEvent(event: NotificationEvent): Promise<void> {
  notificationEvents.emit(event);
  // The handlers run side by side, and the first rejection rejects the report without stopping the
  // others.
  if (currentAppState() === "active") await Promise.all([...foreground].map((handler) => handler(event)));
  else await background?.(event);
}
