// This folder puts the app together: start-up, wiring, navigation, sign-in and settings. Nothing else imports
// it.

import { useEffect } from "react";
import { useContactsDisclosurePrompt } from "../chats/phoneBook/disclosure";
import { stopAll } from "../foundation/async/stop";
import { coverScreens } from "../foundation/inSight";
import { ThemeProvider, useTheme } from "../foundation/theme";
import { StyleSheet, View } from "../foundation/trackedToolkit";
import { setAppearance } from "../platform/appearance";
import { InertView } from "../platform/inertView";
import { putWindowsAway } from "../platform/openWindows";
import { initialWindowMetrics, SafeAreaProvider } from "../platform/safeArea";
import { useUpdateMode } from "../session/config/useUpdateMode";
import { useLanguageStore } from "../session/language/languageStore";
import { CrashBoundary } from "../uikit/frames/CrashBoundary";
import { AppNavigator } from "./navigation/AppNavigator";
import { useUrgentQuestion } from "./navigation/effects/useQuestions";
import { ActiveCallLayer } from "./overlays/ActiveCallLayer";
import { BootstrapScreen } from "./overlays/BootstrapScreen";
import { ContactsDisclosureHost } from "./overlays/ContactsDisclosureHost";
import { UpdateGate } from "./overlays/UpdateGate";
import { useIsBootstrapBusy } from "./startup/bootstrap/runner";
import { useAppServices } from "./startup/useAppServices";
import { awaitedCall, callTakesScreen, useCalls } from "./useCalls";

export function App() {
  return (
    <ThemeProvider>
      <SafeAreaProvider initialMetrics={initialWindowMetrics}>
        <CrashBoundary>
          <RunningApp />
        </CrashBoundary>
      </SafeAreaProvider>
    </ThemeProvider>
  );
}

/** Neither a crash of the screens ends a call, nor one of the call's own screen anything else. */
function RunningApp() {
  useAppServices();
  return (
    <>
      <CrashBoundary>
        <Screens />
      </CrashBoundary>
      <ActiveCallLayer />
    </>
  );
}

/** From the bottom to the top. */
function Screens() {
  const { colors, scheme, mode } = useTheme();
  const language = useLanguageStore((state) => state.resolved);
  const packRev = useLanguageStore((state) => state.packRev);
  const isBootstrapBusy = useIsBootstrapBusy();
  const calls = useCalls();
  const { activeCall, incomingCall, incomingGroupCall } = calls;
  const isAsked = useUrgentQuestion((state) => state.isAsked);
  const showsBootstrap = isBootstrapBusy && !isAsked && !callTakesScreen(calls);
  const rings = Boolean(incomingCall || incomingGroupCall);
  const isCovered = Boolean(activeCall || awaitedCall(calls));
  const callBusy = isCovered || rings;
  const showsDisclosure = useContactsDisclosurePrompt((state) => state.visible) && !isAsked && !callBusy;
  // The server takes no answer from a build that it refuses, so that must be updated first.
  const mustUpdate = useUpdateMode().kind === "forced";
  const isAskedInSight = isAsked && !callBusy && !mustUpdate;

  useEffect(() => {
    const shown = language === "ru" ? "ru" : "en";
    setAppearance({ language: shown, dark: scheme === "dark", asSystem: mode === "system" });
  }, [language, scheme, mode]);

  // Neither the ringing screens nor the call nor a question are windows, so a gallery or a sheet would lie over them.
  useEffect(() => (callBusy ? stopAll([putWindowsAway(), coverScreens()]) : undefined), [callBusy]);
  useEffect(() => (isAskedInSight ? putWindowsAway({ untilTouched: true }) : undefined), [isAskedInSight]);

  // Texts are looked up while drawing, so new texts need a new tree. A call stands outside it, or it would drop.
  return (
    <View key={`${language}:${packRev}`} style={[styles.root, { backgroundColor: colors.background }]}>
      <InertView inert={showsDisclosure || isCovered} style={styles.root}>
        <InertView inert={showsBootstrap} style={styles.root}>
          <AppNavigator />
        </InertView>
        {showsBootstrap && <BootstrapScreen />}
      </InertView>
      <ContactsDisclosureHost mustWait={isAsked || callBusy} />
      <UpdateGate callBusy={callBusy} />
    </View>
  );
}

const styles = StyleSheet.create({ root: { flex: 1 } });
