export interface LiveShare {
  userId: string;
  deviceId: string;
  until: number;
  /** The `newSessionId` of the call that made the share, by which a repeat of that call is known. */
  requestId: string;
  /** Only the last position is kept, and the server has no key for it. */
  point?: { updatedAt: number; ciphertext: string };
}

/** A session lasts for as long as anybody shares in it. */
export interface LiveSession {
  id: string;
  conversationId: string;
  /** By user id: a user shares from one device at a time. */
  shares: Map<string, LiveShare>;
}
