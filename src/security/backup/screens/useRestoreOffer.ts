import { useState } from "react";
import { myUserId } from "../../../session/account/myUserId";
import { forgetRememberedPin, rememberedPin } from "../../../session/pin/rememberedPin";
import type { SavedBackup } from "../../../wire/backup";
import { parseRecoveryKey } from "../keys/backupCrypto";
import type { RestoreUnlock } from "../restoreBackup";
import { useBackupRestore } from "./useBackupRestore";

export type RestoreOffer = ReturnType<typeof useRestoreOffer>;

/** Holds the choices on the screen that offers a backup after a sign-in, and what its restore button does. */
export function useRestoreOffer(backup: SavedBackup) {
  const restore = useBackupRestore(backup);
  const [prefersKey, setPrefersKey] = useState(false);
  const path = prefersKey ? "recovery" : restore.path;
  const [selected, select] = useState(0);
  const [typedKey, typeKey] = useState("");
  const [isPinOpen, setPinOpen] = useState(false);
  const [restoredMessages, setRestoredMessages] = useState<number | null>(null);
  const recoveryKey = parseRecoveryKey(typedKey);

  async function run(unlock: RestoreUnlock) {
    const version = backup.versions[selected] ?? backup.versions[0];
    const result = await restore.run(version, unlock, () => setPinOpen(false));
    if (result.ok) setRestoredMessages(result.messages);
    else if (result.remedy === "recoveryKey") {
      setPinOpen(false);
      setPrefersKey(true);
    }
    return result;
  }

  /** A PIN that was right a moment ago, for this phone or for a try that broke off, is tried before the user is asked. */
  async function restoreWithPin(): Promise<void> {
    const pin = rememberedPin(myUserId());
    if (pin) {
      const result = await run({ kind: "cloud", pin });
      if (result.ok || result.remedy !== "pin") return;
      forgetRememberedPin();
    }
    setPinOpen(true);
  }

  function start(): void {
    if (path === "cloudWithPin") void restoreWithPin();
    if (path === "cloud") void run({ kind: "cloud" });
    if (path === "recovery" && recoveryKey) void run({ kind: "recovery", recoveryKey });
  }

  return {
    ...restore,
    path,
    /** There are other ways than the recovery key, to which the user can go back. */
    isKeyChosen: prefersKey && restore.path !== "recovery",
    preferKey: () => setPrefersKey(true),
    leaveKey() {
      if (restore.busy) return;
      setPrefersKey(false);
      restore.clearError();
    },
    selected,
    select,
    typedKey,
    typeKey,
    restoredMessages,
    canStart: !restore.busy && path !== null && (path !== "recovery" || recoveryKey !== null),
    start,
    isPinOpen,
    submitPin: (pin: string) => run({ kind: "cloud", pin }),
    cancelPin() {
      setPinOpen(false);
      restore.clearError();
    },
  };
}
