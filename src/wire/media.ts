import type { Empty, Get, Post } from "./method";

/** A blob never travels through the JSON API: these calls hand out the addresses to and from which it goes. */
export interface MediaMethods {
  /** The size is that of the encrypted blob. The same `randomId` gets the same blob, with a new address. */
  "chat.uploadMedia": Post<
    { conversationId: string; randomId: string; size: number },
    { uploadUrl: string; blobId: string; blobExpiresAt?: string }
  >;
  "chat.getMediaUrl": Get<{ blobId: string }, { downloadUrl: string }>;
  /** Answers the id of the blob's copy in the other conversation. */
  "chat.forwardMedia": Post<{ blobId: string; toConversationId: string }, { blobId: string }>;
  "chat.deleteMedia": Post<{ blobIds: string[] }, Empty>;
}
