/*
 * Hands content to the browser's share sheet, or offers to copy it where that sheet is missing or
 * fails. A call is put on record first; under Node nothing more happens and it counts as shared.
 * Elsewhere the helpers pass a boolean back, which becomes one of the two action names.
 */
import { handedOut, type SharedContent } from "../internal/outside";
import { showDialog, showToast } from "../internal/overlay/show";
import { isNode } from "../internal/runtime";
import { writeClipboard } from "../internal/systemClipboard";
import { texts } from "../internal/texts";

export const Share = {
  sharedAction: "sharedAction",
  dismissedAction: "dismissedAction",
  async share(content: SharedContent): Promise<{ action: string }> {
    handedOut.shares.emit(content);
    const isShared = isNode || (await shareInBrowser(content));
    return { action: isShared ? Share.sharedAction : Share.dismissedAction };
  },
};

async function shareInBrowser(content: SharedContent): Promise<boolean> {
  if (!navigator.share) return offerCopy(content);
  try {
    await navigator.share({ title: content.title, text: content.message, url: content.url });
    return true;
  } catch (error) {
    // Closing the sheet rejects with AbortError and means dismissed; another failure still leaves
    // the user the copy dialog.
    const closedByUser = error instanceof DOMException && error.name === "AbortError";
    return closedByUser ? false : offerCopy(content);
  }
}

function offerCopy({ title, message = "", url = "" }: SharedContent): Promise<boolean> {
  // Without a url, `includes("")` is true and the message stands alone; without a message, the
  // trim removes the leading line break.
  const quote = message.includes(url) ? message : `${message}\n${url}`.trimStart();
  return new Promise((resolve) => {
    // A promise settles once, so a dismissal that follows the copy button changes nothing.
    const close = () => resolve(false);
    showDialog({
      form: "sheet",
      title: title || texts().shareTitle,
      quote,
      buttons: [
        { text: texts().copy, onPress: () => resolve(copy(quote)) },
        { text: texts().close, style: "cancel", onPress: close },
      ],
      onDismiss: close,
    });
  });
}

async function copy(text: string): Promise<boolean> {
  const isCopied = await writeClipboard(text).then(
    () => true,
    () => false,
  );
  showToast(isCopied ? texts().copied : texts().copyFailed);
  return isCopied;
}
