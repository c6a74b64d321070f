import type { ContactsAccess } from "../../../chats/phoneBook/permission";

export interface PhoneBookSyncView {
  switchOn: boolean;
  hint?: "noAccess" | "blockedInSettings";
  syncNowVisible: boolean;
  /** What turning the switch on does. */
  onEnable: "enable" | "requestAccess" | "openSettings";
}

const ON_ENABLE = {
  granted: "enable",
  denied: "requestAccess",
  blocked: "openSettings",
  unavailable: "openSettings",
} as const;

/** The switch tells whether contacts are really uploaded: that takes both the user's choice and the access. */
export function phoneBookSyncView(
  syncEnabled: boolean,
  access: ContactsAccess | undefined,
): PhoneBookSyncView {
  const off = { switchOn: false, syncNowVisible: false, onEnable: ON_ENABLE[access ?? "denied"] };
  if (!syncEnabled) return off;
  // While the access is still being read the switch shows the choice, or it would flicker at every visit.
  if (access === undefined || access === "granted") {
    return { switchOn: true, syncNowVisible: access === "granted", onEnable: "enable" };
  }
  return { ...off, hint: access === "blocked" ? "blockedInSettings" : "noAccess" };
}
