/*
 * Rebuilds the root stack so that the question to be asked lies on top. Each render ranks the
 * questions anew from the stores, and the effect applies them at once and after every change of
 * the navigation state. `useUrgentQuestion` shares whether an urgent one is in force.
 */
import { useEffect } from "react";
import { CommonActions } from "../../../platform/navigation";
import { create } from "../../../platform/store";
import { useBackupStore } from "../../../security/backup/backupStore";
import { usePrimarySwitchStore } from "../../../security/primarySwitch/primarySwitchStore";
import { useAuthStore } from "../../../session/account/authStore";
import { switchView } from "../../../session/account/primarySwitchView";
import { useIsBootstrapBusy } from "../../startup/bootstrap/runner";
import { useCalls } from "../../useCalls";
import { navigationRef } from "../navigationRef";
import { usePinStage } from "../useAppStage";
import { isInForce, type Question, questionToAsk } from "./questions";

/** It counts as asked until the user has left its screens. */
export const useUrgentQuestion = create(() => ({ isAsked: false }));

/** Keeps the most pressing question on top, whatever else opens, until the state says that it is answered. */
export function useQuestions(isInMain: boolean): void {
  const ranked = useRankedQuestions();
  // Has no dependency list on purpose: `ranked` is a new array in every render, and the listener
  // must hold the latest one.
  useEffect(() => {
    if (!isInMain) return useUrgentQuestion.setState({ isAsked: false });
    ask(ranked);
    return navigationRef.addListener("state", () => ask(ranked));
  });
}

function useRankedQuestions(): Question[] {
  const { activeCall, incomingCall, incomingGroupCall } = useCalls();
  const phoneSwitch = switchView(usePrimarySwitchStore((store) => store.state));
  // The token can bring the new role before the switch has been read anew.
  const isPrimary = useAuthStore((store) => store.deviceRole === "primary");
  const postponedId = usePrimarySwitchStore((store) => store.postponedId);
  const isRestoreOffered = useBackupStore((state) => state.isRestoreOffered);
  const isPinOffered = usePinStage() === "offer";
  const isBootstrapBusy = useIsBootstrapBusy();
  const isKeyToBeSeen = useBackupStore((state) => state.hasNewRecoveryKey && !state.isNewRecoveryKeyPutOff);

  // The order is the rank. A ringing call comes first, but a call in progress closes both ringing
  // entries, and the next open question gets its turn.
  return [
    { screens: ["IncomingCall"], isOpen: !activeCall && incomingCall !== null },
    { screens: ["IncomingGroupCall"], isOpen: !activeCall && incomingGroupCall !== null },
    {
      screens: ["PrimarySwitchRequest", "PrimarySwitchDenied"],
      isOpen: phoneSwitch.kind === "asked",
      // The other phone may be a thief's.
      isUrgent: true,
    },
    {
      screens: ["PrimarySwitch"],
      isOpen: !isPrimary && phoneSwitch.kind === "waiting" && phoneSwitch.pending.switchId !== postponedId,
    },
    { screens: ["RestoreBackup"], isOpen: isRestoreOffered },
    { screens: ["PinSetup"], params: { mode: "onboarding" }, isOpen: isPinOffered && !isBootstrapBusy },
    { screens: ["NewRecoveryKey"], isOpen: isKeyToBeSeen },
  ];
}

const isRinging = ({ name }: { name: string }) => name === "IncomingCall" || name === "IncomingGroupCall";

function ask(ranked: readonly Question[]): void {
  const state = navigationRef.isReady() ? navigationRef.getRootState() : undefined;
  if (!state) return;
  // A ring that has ended leaves no screen behind. All others close by themselves.
  const lasting = state.routes.filter((route) => !isRinging(route));
  // Ringing screens are missing from these names, so a ring is in force only through `isOpen`, and
  // one that has ended holds nothing back.
  const stack = lasting.map(({ name }) => name);
  // Tests for being in force, not just open: while `PrimarySwitchDenied` is still on the stack,
  // the request stays urgent although it has been answered.
  useUrgentQuestion.setState({ isAsked: ranked.filter(isInForce(stack)).some(({ isUrgent }) => isUrgent) });

  const question = questionToAsk(ranked, stack);
  const name = question?.screens[0];
  // A screen that is already there is moved as the same route object, with its key and params.
  // Only a missing one is made anew.
  const open = state.routes.find((route) => route.name === name);
  // While the backup is the question, `Main`, `RestoreBackup`, `ChatThread` becomes `Main`,
  // `ChatThread`, `RestoreBackup`.
  const routes = name
    ? [...lasting.filter((route) => route !== open), open ?? { name, params: question.params }]
    : lasting;
  // The reset below changes the state, which calls `ask` again through the listener. This check
  // ends that round once the routes are in place; without it, one reset would follow another.
  if (routes.length === state.routes.length && routes.every((route, place) => route === state.routes[place]))
    return;
  navigationRef.dispatch(CommonActions.reset({ ...state, routes, index: routes.length - 1 }));
}
