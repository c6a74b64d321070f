/*
 * Builds the patches that pair a conversation's full new state with the names of its changed
 * columns.
 */
import {
  CHANGEABLE_STORE_KEYS,
  type ConversationMeta,
  type ConversationPatch,
  PROTOCOL_KEYS,
  STORE_KEYS,
  type StorePatch,
} from "../model/conversation";
import { applyFieldPatch } from "../model/patch";
import { storeColumnsOf } from "./conversationRules";

export function createdPatch(meta: ConversationMeta): ConversationPatch {
  return { meta, changed: ["id", ...STORE_KEYS, ...PROTOCOL_KEYS] };
}

/** Returns those of `fields` that differ from the conversation's, or nothing when none does. */
export function storeColumnsPatch(
  before: ConversationMeta,
  fields: StorePatch,
): ConversationPatch | undefined {
  // The type is put back last, so `fields` cannot change it.
  const meta = applyFieldPatch(before, { ...storeColumnsOf(fields), type: before.type });
  // Compared as JSON, so an equal copy of an object is no change, but null against undefined is.
  const changed = CHANGEABLE_STORE_KEYS.filter(
    (key) => JSON.stringify(meta[key]) !== JSON.stringify(before[key]),
  );
  return changed.length > 0 ? { meta, changed } : undefined;
}
