/*
 * Joins the user's stored choice with the system's access to contacts, and gives the row its view
 * and its actions. The access is read at focus, on return to the foreground and after a permission
 * request; each read renders anew and so yields a new view. That view also decides what turning
 * the switch on does.
 */
import { useCallback, useState } from "react";
import { withdrawConsent } from "../../../chats/phoneBook/consentWithdrawal";
import {
  type ContactsAccess,
  contactsAccess,
  requestContactsPermission,
} from "../../../chats/phoneBook/permission";
import { lastSyncAt, usePhoneBookStore } from "../../../chats/phoneBook/phoneBookStore";
import { syncPhoneBook } from "../../../chats/phoneBook/sync";
import { bestEffort } from "../../../foundation/async/bestEffort";
import { t } from "../../../foundation/i18n/translate";
import { onForeground } from "../../../foundation/onForeground";
import { Alert, Linking } from "../../../foundation/trackedToolkit";
import { useFocusEffect } from "../../../platform/navigation";
import { phoneBookSyncView } from "./phoneBookSyncView";

/** The title and the message for each outcome but "skipped", which says nothing. */
const OUTCOME_ALERTS = {
  synced: ["common.done", "settings.sync.synced"],
  empty: ["settings.sync.emptyTitle", "settings.sync.emptyBody"],
  "no-permission": ["settings.sync.noPermissionTitle", "settings.sync.noPermissionBody"],
  failed: ["common.error", "settings.sync.failed"],
} as const;

export function useContactSync() {
  const { syncEnabled, isSyncing, setSyncEnabled } = usePhoneBookStore();
  const { access, readAccess } = useContactsAccess();
  const view = phoneBookSyncView(syncEnabled, access);

  async function turnOn() {
    // Leaves before anything is stored: the user may come back without having given the access.
    if (view.onEnable === "openSettings") return Linking.openSettings();
    // Makes an upload due at once.
    void lastSyncAt().change(() => 0);
    setSyncEnabled(true);
    if (view.onEnable !== "requestAccess") return;
    const isGranted = await requestContactsPermission({ interactive: true });
    // Read again whatever the user answered, so that the switch and the hint match the access
    // before the upload starts.
    await readAccess();
    if (isGranted) await syncPhoneBook({ interactive: true });
  }

  function setSwitch(on: boolean) {
    bestEffort(on ? turnOn() : withdrawConsent(), "[phonebook] переключатель не сработал:");
  }

  return { view, isSyncing, setSwitch, syncNow };
}

/** The user may change the access in the system's settings, so it is read again at every return. */
function useContactsAccess() {
  const [access, setAccess] = useState<ContactsAccess>();
  // A failed read counts as "denied"; left undefined, the access would make an enabled switch show
  // on.
  const readAccess = useCallback(() => contactsAccess().then(setAccess, () => setAccess("denied")), []);
  useFocusEffect(
    useCallback(() => {
      void readAccess();
      // The returned function ends the foreground subscription when the page loses focus.
      return onForeground(() => void readAccess());
    }, [readAccess]),
  );
  return { access, readAccess };
}

async function syncNow(): Promise<void> {
  const outcome = await syncPhoneBook({ interactive: true });
  // Must come before the lookup, since OUTCOME_ALERTS has no entry for this outcome.
  if (outcome === "skipped") return;
  const [title, message] = OUTCOME_ALERTS[outcome];
  Alert.alert(t(title), t(message));
}
