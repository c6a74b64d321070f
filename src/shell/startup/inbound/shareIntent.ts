/*
 * Takes a share that waits on the native side and turns it into a draft plus a request to open the
 * share picker. Oversized items are dropped first, then the draft is stored with a promise of its
 * attachments, so the picker need not wait for the copying. The native share is cleared once the
 * copying has ended, or at once if nothing usable came. A draft that turns out empty is removed
 * again.
 */
import { bestEffort } from "../../../foundation/async/bestEffort";
import { type Stop, stopAll } from "../../../foundation/async/stop";
import { diagLog } from "../../../foundation/diagnostics/diagLog";
import { alertError } from "../../../foundation/errors/alertFailure";
import { t } from "../../../foundation/i18n/translate";
import { onForeground } from "../../../foundation/onForeground";
import { Linking } from "../../../foundation/trackedToolkit";
import { alertMediaTooLarge, isOverAccountLimit } from "../../../media/limits";
import { ShareIntent } from "../../../platform/shareIntent";
import { usePendingNavStore } from "../../../routes/pendingNavigation";
import type { PendingAttachment } from "../../../thread/composer/pendingAttachment";
import { useShareDraftStore } from "../../../thread/composer/shareDraftStore";
import { copySharedItem, type SharedItem } from "./sharedItems";

const SHARE_LINK = "zuna://share";

/** Picks up what other apps share: now, at every return to the foreground, and on the share link. */
export function initShareIntent(): Stop {
  const pickUp = () => bestEffort(consumeShareIntent(), "[share] не удалось принять:");
  pickUp();
  const stopForeground = onForeground(pickUp);
  const links = Linking.addEventListener("url", ({ url }) => {
    if (url.startsWith(SHARE_LINK)) pickUp();
  });
  return stopAll([stopForeground, () => links.remove()]);
}

export async function consumeShareIntent(): Promise<void> {
  // Without a native module this gives undefined, and the call ends just as it does when no share
  // is waiting.
  const share = await ShareIntent.get()?.consumePendingShare();
  if (!share) return;
  const offered = share.items ?? [];
  diagLog("share", `получено: текст=${Boolean(share.text)}, вложений=${offered.length} ${describe(offered)}`);

  const items = withinLimit(offered);
  // Text of nothing but whitespace counts as no text: " look " becomes "look", " \n" becomes
  // undefined.
  const text = share.text?.trim() || undefined;
  if (!text && items.length === 0) return forgetNativeShare();

  // copyItems starts here and is not awaited. fileCount is the number of files to be copied, so
  // with three items and one failure it stays 3 while attachments resolves to two. With text alone
  // the list is empty, and copyItems still clears the native share.
  const draft = { text, fileCount: items.length, attachments: copyItems(items) };
  useShareDraftStore.getState().set(draft);
  usePendingNavStore.getState().setTarget({ kind: "sharePicker" });

  const isEmpty = (await draft.attachments).length === 0 && !text;
  const held = useShareDraftStore.getState();
  // Another share may have replaced the draft during the await, so the comparison is by identity
  // and a newer draft stays.
  if (isEmpty && held.draft === draft) held.clear();
}

/** Neither names nor addresses: the log may be sent to support. */
function describe(items: readonly SharedItem[]): string {
  // Of the address only the part before the first colon is kept, for example [image/png ? file]
  // for a file of unknown size.
  return items.map(({ mime, size, uri }) => `[${mime} ${size ?? "?"} ${uri.split(":")[0]}]`).join(" ");
}

function withinLimit(items: readonly SharedItem[]): SharedItem[] {
  // An item that states no size cannot be judged here and is kept.
  const kept = items.filter(({ size }) => size === undefined || !isOverAccountLimit(size));
  if (kept.length < items.length) {
    diagLog("share", `негабарит отброшен: ${items.length - kept.length}`);
    alertMediaTooLarge();
  }
  return kept;
}

async function copyItems(items: readonly SharedItem[]): Promise<PendingAttachment[]> {
  const copies: PendingAttachment[] = [];
  for (const item of items) {
    // Files are copied one after the other, which keeps their order. A failed one gives undefined
    // and is left out.
    const copy = await copySharedItem(item);
    if (copy) copies.push(copy);
  }
  // Only now: with the share goes the right to read the other app's files.
  await forgetNativeShare();
  if (copies.length < items.length) alertError(t("share.copyFailed"));
  return copies;
}

async function forgetNativeShare(): Promise<void> {
  // A failure to clear is caught here, so it cannot reject the attachments promise that the draft
  // holds.
  await ShareIntent.get()
    ?.clearShared()
    .catch((error) => console.warn("[share] clearShared не удался:", error));
}
