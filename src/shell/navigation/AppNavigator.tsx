/*
 * Mounts the navigation container once the stored session is known, and hands the present stage to
 * the root stack. The first route arrives through `onReady` and later ones through
 * `onStateChange`; both end in `noteRoute`, whose state feeds the bar's colour and the spoken
 * title. The effects that move the user get `isInMain` instead, and hold still while it is false.
 */
import { useMemo, useState } from "react";
import { useUserDirectoryStore } from "../../chatdata/directory/userDirectoryStore";
import { trackScreen } from "../../foundation/diagnostics/analytics";
import { useTheme } from "../../foundation/theme";
import { StatusBar } from "../../foundation/trackedToolkit";
import { NavigationContainer } from "../../platform/navigation";
import { useAuthStore } from "../../session/account/authStore";
import { useNavigationBarColor } from "./effects/useNavigationBarColor";
import { usePendingNavigation } from "./effects/usePendingNavigation";
import { usePhoneAttempt } from "./effects/usePhoneAttempt";
import { useQuestions } from "./effects/useQuestions";
import { useSpokenTitle } from "./effects/useSpokenTitle";
import { useWelcomeOnce } from "./effects/useWelcomeOnce";
import { currentRoute, navigationRef } from "./navigationRef";
import { navigationThemeFor } from "./navigationTheme";
import { RootStack } from "./RootStack";
import { useAppStage } from "./useAppStage";

/** Shows the routes of the present stage, and moves the user when something happens outside the screens. */
export function AppNavigator() {
  const theme = useTheme();
  const navigationTheme = useMemo(() => navigationThemeFor(theme), [theme]);
  const stage = useAppStage();
  const canShow = useHasRestoredState();
  const [isReady, setReady] = useState(false);
  // Held as state, because a change inside `navigationRef` renders nothing by itself.
  const [route, setRoute] = useState<ReturnType<typeof currentRoute>>();
  // The container also goes between a sign-in and the directory's hydration; the next one reports anew.
  if (isReady && !canShow) setReady(false);

  // Both halves are needed: the stage can be `main` before the container has reported that it is
  // ready to take commands.
  const isInMain = isReady && stage === "main";
  useNavigationBarColor(route?.name);
  useSpokenTitle(route?.key);
  usePendingNavigation(isInMain);
  useWelcomeOnce(isInMain);
  usePhoneAttempt(isInMain);
  useQuestions(isInMain);

  function noteRoute() {
    const current = currentRoute();
    setRoute(current);
    trackScreen(current?.name ?? "unknown");
  }

  function onReady() {
    setReady(true);
    noteRoute();
  }

  // This return must stay below the hooks, whose order may not differ between renders.
  if (!canShow) return null;
  return (
    <NavigationContainer
      ref={navigationRef}
      theme={navigationTheme}
      onReady={onReady}
      onStateChange={noteRoute}
    >
      <StatusBar barStyle={theme.scheme === "dark" ? "light-content" : "dark-content"} />
      <RootStack stage={stage} />
    </NavigationContainer>
  );
}

/** Until then a frame would show the sign-in form to a signed-in user, or chats without names. */
function useHasRestoredState(): boolean {
  const isInitialized = useAuthStore((state) => state.isInitialized);
  const isSignedIn = useAuthStore((state) => state.user !== null);
  const isDirectoryHydrated = useUserDirectoryStore((state) => state.hydrated);
  // A signed-out user waits for no directory: with `user` null, `isInitialized` alone decides. A
  // signed-in one also needs `hydrated`.
  return isInitialized && (!isSignedIn || isDirectoryHydrated);
}
