/*
 * Shows the security panel only after the device's lock has been passed or was not called for. The
 * gate runs on focus and on each return to the foreground, and until it opens the page stays
 * empty.
 */
import { useCallback, useMemo, useState } from "react";
import { singleFlight } from "../../../foundation/async/singleFlight";
import { t } from "../../../foundation/i18n/translate";
import { onForeground } from "../../../foundation/onForeground";
import { useFocusEffect } from "../../../platform/navigation";
import { useMainNavigation } from "../../../routes/routes";
import { SettingsPage } from "../../../uikit/frames/SettingsPage";
import { confirmWithDeviceLock, deviceLockSession, isDeviceLockAvailable, shouldPrompt } from "../deviceLock";
import { SecurityPanel } from "./SecurityPanel";

export function SettingsSecurityScreen() {
  const isUnlocked = useDeviceLockGate();
  return <SettingsPage>{isUnlocked && <SecurityPanel />}</SettingsPage>;
}

/** Asks for the device's lock whenever the screen comes to the front unconfirmed, and leaves when it is refused. */
function useDeviceLockGate(): boolean {
  const navigation = useMainNavigation();
  // The function is passed uncalled, so React reads the session once at mount. A session that is
  // still confirmed shows the panel in the first render.
  const [isUnlocked, setUnlocked] = useState(deviceLockSession.isConfirmed);

  // The wrapper is memoized because focus and foreground must go through the same one; a wrapper
  // made anew would know nothing of a run in progress.
  const runGate = useMemo(
    () =>
      singleFlight(async () => {
        const available = await isDeviceLockAvailable();
        if (shouldPrompt({ available, confirmed: deviceLockSession.isConfirmed() })) {
          // Hides the panel before the prompt, so that it is not on view while the answer is
          // awaited.
          setUnlocked(false);
          if (!(await confirmWithDeviceLock(t("security.unlockReason")))) {
            // The user may have left during the prompt, and going back would then close another
            // screen.
            if (navigation.isFocused()) navigation.goBack();
            return;
          }
        }
        deviceLockSession.confirm();
        setUnlocked(true);
      }),
    [navigation],
  );

  useFocusEffect(
    useCallback(() => {
      void runGate();
      return onForeground(() => void runGate());
    }, [runGate]),
  );
  return isUnlocked;
}
