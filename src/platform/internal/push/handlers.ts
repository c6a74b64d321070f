import { type AppStateStatus, currentAppState } from "../appState";

export interface RemoteMessage {
  data?: Record<string, string>;
}

export type MessageHandler = (message: RemoteMessage) => Promise<void>;

const foreground = new Set<MessageHandler>();
let background: MessageHandler | undefined;
/** Wakes the pushes that came before anybody listened. */
const early: (() => void)[] = [];

const wakeEarly = () => early.splice(0).forEach((wake) => wake());

/** The next user's handlers must not get what was sent to the user before. */
export function forgetEarlyPushes(): void {
  early.length = 0;
}

export function addForegroundHandler(handler: MessageHandler): () => void {
  foreground.add(handler);
  wakeEarly();
  return () => foreground.delete(handler);
}

export function setBackgroundHandler(handler: MessageHandler): void {
  background = handler;
  wakeEarly();
}

function handlersFor(state: AppStateStatus): MessageHandler[] {
  if (state === "active") return [...foreground];
  return background ? [background] : [];
}

export async function handleMessage(message: RemoteMessage, state: AppStateStatus): Promise<void> {
  await Promise.all(handlersFor(state).map((handler) => handler(message)));
}

/** Waits for a handler if there is none yet. A push whose handler fails has been delivered all the same. */
export async function deliverPush(data: RemoteMessage["data"]): Promise<void> {
  while (handlersFor(currentAppState()).length === 0) await new Promise<void>((wake) => early.push(wake));
  try {
    await handleMessage({ data }, currentAppState());
  } catch (error) {
    console.warn("[push] a handler failed:", error);
  }
}
