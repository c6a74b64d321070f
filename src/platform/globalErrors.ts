import { isNode } from "./internal/runtime";

export type GlobalErrorHandler = (error: unknown, isFatal: boolean) => void;

// The browser prints an uncaught error by itself, so the first handler has nothing to add.
let current: GlobalErrorHandler = () => {};
let isListening = false;

export function getGlobalHandler(): GlobalErrorHandler {
  return current;
}

export function setGlobalHandler(handler: GlobalErrorHandler): void {
  current = handler;
  if (isNode || isListening) return;
  isListening = true;
  addEventListener("error", (event) => current(event.error ?? event.message, true));
  addEventListener("unhandledrejection", (event) => current(event.reason, false));
}
