/*
 * Describes how the shell starts and stops updates and chat and loads conversations, with a
 * default set whose members do nothing, so callers need not check for their presence.
 */
import { nothing, nothingLater } from "./defaults";

export interface MessagingPorts {
  configureOlm(): void;
  /** Makes the engine's process-wide objects, once. */
  setUpEngine(): void;
  startUpdates(userId: string): void;
  stopUpdates(): void;
  startChat(): void;
  stopChat(): void;
  syncE2eeStatus(): Promise<void>;
  hydrateServerConversations(): Promise<void>;
}

export const quietMessaging: MessagingPorts = {
  configureOlm: nothing,
  setUpEngine: nothing,
  startUpdates: nothing,
  stopUpdates: nothing,
  startChat: nothing,
  stopChat: nothing,
  syncE2eeStatus: nothingLater,
  hydrateServerConversations: nothingLater,
};
