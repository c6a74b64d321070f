import { sha256Hex } from "../../platform/sha256";

const PLAIN_NAME = /^(?!\.)[\w.-]{1,100}$/;

/**
 * An id as the name of a file or folder. Senders choose their own ids, so anything but a plain name
 * is replaced by its digest: "../../x" must not lead out of its folder.
 */
export function safeName(id: string): string {
  return PLAIN_NAME.test(id) ? id : `x-${sha256Hex(id)}`;
}
