/*
 * Opens the target that was left in the pending store, as soon as the main routes can take it. A
 * target that comes earlier waits there, because the effect returns before `clear` and runs again
 * when `isInMain` changes.
 */
import { useEffect } from "react";
import { chatTitleFor } from "../../../chats/contacts/chatTitles";
import { bestEffort } from "../../../foundation/async/bestEffort";
import { t } from "../../../foundation/i18n/translate";
import { Alert } from "../../../foundation/trackedToolkit";
import { resolveProfileLink } from "../../../profile/profileLinks";
import { type PendingNavTarget, usePendingNavStore } from "../../../routes/pendingNavigation";
import { openOverChatsRoot, openRoute, openTab, returnToThread } from "../navigationRef";

export function usePendingNavigation(isInMain: boolean): void {
  const { target, clear } = usePendingNavStore();
  useEffect(() => {
    if (!isInMain || !target) return;
    // Does not wait for a profile link: `clear` runs while `openProfile` is still resolving the
    // name.
    goTo(target);
    clear();
  }, [isInMain, target, clear]);
}

function goTo(target: PendingNavTarget): void {
  switch (target.kind) {
    case "chat": {
      const { conversationId } = target;
      if (returnToThread(conversationId)) return;
      // With `||` an empty title counts as missing too, so the name falls back to the contacts'
      // title and then to a general text.
      const title = target.title || chatTitleFor(conversationId) || t("common.noName");
      openOverChatsRoot("ChatThread", { conversationId, title });
      break;
    }
    case "serviceChat":
      openOverChatsRoot("ServiceChat");
      break;
    case "sharePicker":
      openRoute("SharePicker");
      break;
    case "missedWake":
      openRoute("VendorPermissions", { missedFrom: target.callerId });
      break;
    case "userByName":
      bestEffort(openProfile(target.userName));
      break;
    // Any kind not listed above ends on the calls tab.
    default:
      openTab("Calls");
  }
}

async function openProfile(userName: string): Promise<void> {
  // Only "found" opens a card. "notFound" has its own alert, and any other kind is shown as a
  // failure.
  const result = await resolveProfileLink(userName);
  if (result.kind === "found") openRoute("UserCard", { userId: result.userId });
  else if (result.kind === "notFound") Alert.alert(t("profileLink.notFound"), t("profileLink.notFoundHint"));
  else Alert.alert(t("profileLink.failed"), t("profileLink.failedHint"));
}
