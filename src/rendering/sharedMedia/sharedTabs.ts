/*
 * Builds the tab chips in the order of the given keys, with a translated label and the count for
 * each.
 */
import { t } from "../../foundation/i18n/translate";
import type { TabChip } from "../../uikit/buttons/TabChips";
import type { SharedCounts, SharedMediaCategory } from "./sharedMediaLoading";

export function sharedTabItems(
  counts: SharedCounts,
  keys: readonly SharedMediaCategory[],
): TabChip<SharedMediaCategory>[] {
  return keys.map((key) => ({ key, label: t(`sharedMedia.tab.${key}`), count: counts[key] }));
}
