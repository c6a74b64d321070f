import { addForegroundHandler, type RemoteMessage, setBackgroundHandler } from "./internal/push/handlers";
import { deleteToken, getToken, tokenListeners } from "./internal/push/token";

export type { RemoteMessage };

/** A handler's promise ends its run: whatever must finish is awaited in it. */
export const Messaging = {
  /** The same token until it is deleted. Pushes arrive from the first call on. */
  getToken,
  deleteToken,
  onTokenRefresh: (listener: (token: string) => void): (() => void) => tokenListeners.add(listener).remove,
  /** For pushes that come while the app is active. */
  onMessage: addForegroundHandler,
  /** For those that come in any other state; there is one such handler. */
  setBackgroundMessageHandler: setBackgroundHandler,
  /** No push can start a page that is closed. */
  getInitialNotification: async (): Promise<RemoteMessage | null> => null,
  /** Asked on iOS only. */
  requestPermission: async (): Promise<"authorized" | "provisional" | "denied"> => "authorized",
};
