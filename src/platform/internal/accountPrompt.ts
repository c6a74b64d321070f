/*
 * Obtains an account name as a promise. An answer waiting in the map settles it without any
 * dialog; otherwise the dialog's buttons do, with the typed name or a "CANCELLED" error.
 */
import { PlatformError } from "../nativeModule";
import { showDialog } from "./overlay/show";
import { texts } from "./texts";

export type IdentityProvider = "YandexAuth" | "GoogleAuth" | "VkAuth";

/** What a test has prepared for a provider's next prompt: an account name, "cancel" or a failure. */
export const preparedAccounts = new Map<IdentityProvider, string | Error>();

export function askAccountName(provider: IdentityProvider): Promise<string> {
  return new Promise((resolve, reject) => {
    // The cancel button and a dismissal both end here. A promise settles once, so a second call
    // changes nothing.
    const cancel = () => reject(new PlatformError("CANCELLED"));
    const prepared = preparedAccounts.get(provider);
    // One prepared answer serves a single prompt; the next one shows the dialog.
    preparedAccounts.delete(provider);
    if (prepared === "cancel") return cancel();
    if (prepared !== undefined) return typeof prepared === "string" ? resolve(prepared) : reject(prepared);

    const words = texts();
    const names = { YandexAuth: words.yandex, GoogleAuth: "Google", VkAuth: "VK ID" };
    showDialog({
      form: "alert",
      title: words.signInTitle(names[provider]),
      message: words.signInHint,
      fieldLabel: words.accountName,
      buttons: [
        { text: words.cancel, style: "cancel", onPress: cancel },
        { text: words.signIn, onPress: resolve },
      ],
      onDismiss: cancel,
    });
  });
}
