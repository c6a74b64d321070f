import type { Expiring } from "../core/time";

export interface StoredBlob {
  /** Missing until the upload is complete. */
  size?: number;
  /** Missing for a blob that is kept until it is removed. */
  expiresAt?: number;
  /** The id of the user or group under whose name anybody may fetch this blob, as a picture. */
  pictureOf?: string;
  /** The id of the user whose history it carries from one device to another. */
  historyOf?: string;
}

export interface DownloadTicket extends Expiring {
  name: string;
}

export interface UploadTicket extends DownloadTicket {
  size: number;
}

/** Its id is the name of its blob. The record of a deleted blob stays, so that members are told why it is gone. */
export interface ChatMedia extends Expiring {
  id: string;
  conversationId: string;
  ownerId: string;
  deleted?: true;
}

export interface MediaUpload extends Expiring {
  blobId: string;
}
