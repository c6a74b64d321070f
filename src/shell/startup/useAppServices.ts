import { useEffect, useRef } from "react";
import type { Calls } from "../../calls/state/callStore";
import { startUpdates } from "../../engine/updates/updatesService";
import { bestEffort, stopAll } from "../../foundation/async/bestEffort";
import { setAnalyticsUser, trackScreen } from "../../foundation/diagnostics/analytics";
import { applyInitialNotification } from "../../notifications/presses";
import { useAuthStore } from "../../session/account/authStore";
import { useBootstrapStore } from "../../session/account/bootstrapStore";
import { syncLangpack } from "../../session/language/langpack";
import { useLanguageStore } from "../../session/language/languageStore";
import { currentRoute } from "../navigation/navigationRef";
import { useCalls } from "../useCalls";
import { startProcessServices } from "./processServices";
import {
  hydrateAccount,
  startForegroundChecks,
  startMessaging,
  startPushServices,
  startUpkeep,
  translatePreviews,
} from "./userServices";

/**
 * Everything that runs for as long as the screen lives, in the order in which it starts.
 * What follows `user` starts again after a profile edit; what follows `userId` keeps running.
 */
export function useAppServices(): void {
  const language = useLanguageStore((state) => state.resolved);
  const user = useAuthStore((state) => state.user);
  const isPending = useAuthStore((state) => state.deviceRole === "pending");
  const isBootstrapRunning = useBootstrapStore((state) => state.phase === "running");
  const calls = useCalls();
  const userId = user?.id;
  const hasAppliedLaunchNotification = useRef(false);

  useEffect(() => bestEffort(syncLangpack(language)), [language]);
  useEffect(startProcessServices, []);

  useEffect(() => {
    if (user) return hydrateAccount(user.id, isPending);
  }, [user, isPending]);

  useEffect(() => setAnalyticsUser(userId ?? null), [userId]);

  useEffect(() => {
    if (userId) return startUpdates(userId);
  }, [userId]);

  useEffect(() => {
    if (userId && !isPending) return startMessaging();
  }, [userId, isPending]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: each language asks for its own previews
  useEffect(() => {
    if (userId && !isPending) bestEffort(translatePreviews(), "[chat] превью не переведены:");
  }, [userId, isPending, language]);

  useEffect(() => {
    if (userId && !isPending && !isBootstrapRunning) return startForegroundChecks();
  }, [userId, isPending, isBootstrapRunning]);

  useEffect(() => trackScreen(callScreenOf(calls) ?? currentRoute()?.name ?? "unknown"), [calls]);

  useEffect(() => {
    if (!user) return;
    const stops = [startPushServices()];
    if (!isPending) stops.push(startUpkeep(user.id));
    if (!hasAppliedLaunchNotification.current) {
      hasAppliedLaunchNotification.current = true;
      bestEffort(applyInitialNotification(), "applyInitialNotification failed:");
    }
    return stopAll(stops);
  }, [user, isPending]);
}

function callScreenOf({ activeCall, incomingCall, incomingGroupCall }: Calls): string | undefined {
  if (activeCall) return "ActiveCall";
  if (incomingCall) return "IncomingCall";
  return incomingGroupCall ? "IncomingGroupCall" : undefined;
}
