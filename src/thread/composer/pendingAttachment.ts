import type { MediaPick } from "../../chatdata/model/outgoingMedia";
import type { MediaKind } from "../../content/envelope/payloads";
import type { PhotoEdit } from "../../media/editor/photoEdit";

/** A file that waits above the input until it is sent or removed. */
export interface PendingAttachment extends MediaPick {
  mediaKind: MediaKind;
  /** Without "file://". */
  srcPath: string;
  /** The photo editor's document, and the prepared picture that it was made on. */
  edit?: PhotoEdit;
}
