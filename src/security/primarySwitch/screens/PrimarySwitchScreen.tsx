/*
 * Lets this phone ask for the primary role, and shows the wait once it has asked. What is drawn
 * follows from the switch store: a spinner while quarantine has no state, the wait for a pending
 * switch, and the offer otherwise. The store is filled by a read on mount, by the answer to a
 * request and by later reads, and refreshPrimarySwitch moves the phone on when the switch is done.
 * Outside quarantine the user may leave the wait, while in quarantine the ways out are signing out
 * and recovery by email.
 */
import { useEffect } from "react";
import { bestEffort } from "../../../foundation/async/bestEffort";
import { t } from "../../../foundation/i18n/translate";
import { useTheme } from "../../../foundation/theme";
import { ActivityIndicator, Alert } from "../../../foundation/trackedToolkit";
import { closeScreen, useMainNavigation } from "../../../routes/routes";
import { useAuthStore } from "../../../session/account/authStore";
import { switchView } from "../../../session/account/primarySwitchView";
import { useRequestedRecoveryStore } from "../../../session/signIn/requestedRecovery";
import { refreshAuthorizationNow } from "../../../session/transport/refreshGate";
import { TextButton } from "../../../uikit/buttons/TextButton";
import { useBackKey } from "../../../uikit/frames/useBackKey";
import { BrandMascot, PrimaryButton, SecondaryButton } from "../../../uikit/UiKit";
import type { PrimarySwitchPending } from "../../../wire/account";
import { FlowHeading, FlowPage } from "../../FlowPage";
import { primarySwitchApi } from "../primarySwitchApi";
import { usePrimarySwitchStore } from "../primarySwitchStore";
import { refreshPrimarySwitch } from "../refreshPrimarySwitch";
import { cancelSwitch } from "../switchFlows";
import { useSwitchAction } from "./useSwitchAction";
import { WaitingView } from "./WaitingView";

export const PrimarySwitchQuarantineScreen = () => <PrimarySwitchScreen quarantine />;

/** This phone asks to become the primary one. In quarantine the app has no other screen. */
export function PrimarySwitchScreen({ quarantine = false }: { quarantine?: boolean }) {
  const { colors } = useTheme();
  const state = usePrimarySwitchStore((store) => store.state);
  const view = switchView(state);
  const action = useSwitchAction();
  const navigation = useMainNavigation();
  const close = () => closeScreen(navigation);
  const { busy, run } = action;
  // In quarantine there is no screen to go back to, and without a waiting switch there is nothing
  // to put off.
  const canPutOff = !quarantine && view.kind === "waiting";
  useBackKey(canPutOff, putOff);

  // The id of the switch is noted and not a mere flag, so the note cannot stand for a later
  // switch. The back key and the button both come here.
  function putOff(): void {
    if (view.kind === "waiting") usePrimarySwitchStore.setState({ postponedId: view.pending.switchId });
    close();
  }

  // The void keeps the promise from being returned to React, which would take it for a cleanup
  // function.
  useEffect(() => void refreshPrimarySwitch(), []);

  async function request(): Promise<void> {
    const { data } = await primarySwitchApi.request();
    // Stored before the read below, so that refreshPrimarySwitch sees a waiting switch as the
    // earlier state and notices if it has completed since.
    usePrimarySwitchStore.getState().setState(data);
    await refreshPrimarySwitch();
    // The request may be granted at once. The stored state is then already primarySwitchNone,
    // which refreshPrimarySwitch does not take for a completion, so the new role is asked for
    // here, or the screen closed outside quarantine.
    if (data.type === "primarySwitchNone") await (quarantine ? refreshAuthorizationNow() : close());
  }

  // Null means that nothing has been read yet or that the new role is being learned. The offer
  // below would be wrong in both cases.
  if (quarantine && state === null)
    return <ActivityIndicator size="large" color={colors.brand} style={{ flex: 1 }} />;
  if (view.kind !== "waiting") {
    return (
      <FlowPage>
        <FlowHeading
          picture={<BrandMascot height={110} />}
          title={t("primarySwitch.makePrimaryTitle")}
          text={t("primarySwitch.makePrimaryText")}
        />
        <PrimaryButton title={t("primarySwitch.makePrimary")} loading={busy} onPress={() => run(request)} />
        <SecondaryButton
          title={t(quarantine ? "primarySwitch.signOut" : "common.cancel")}
          disabled={busy}
          onPress={quarantine ? signOut : close}
        />
      </FlowPage>
    );
  }
  return (
    <FlowPage>
      <WaitingView pending={view.pending} action={action} onRecover={recoverByEmail} />
      {canPutOff && <SecondaryButton title={t("primarySwitch.later")} disabled={busy} onPress={putOff} />}
      <TextButton
        destructive
        title={t("primarySwitch.signOutAccount")}
        disabled={busy}
        onPress={() => confirmSignOut(() => run(() => withdrawAndSignOut(view.pending)))}
      />
    </FlowPage>
  );
}

/**
 * It leaves the session without withdrawing a switch, unlike withdrawAndSignOut.
 */
function signOut(): void {
  bestEffort(useAuthStore.getState().clearAuth(), "[primary] выход из карантина не удался:");
}

/**
 * The email is taken before signOut, while the auth store still has the user. It is left for the
 * sign-in that follows.
 */
function recoverByEmail(): void {
  useRequestedRecoveryStore.setState({ email: useAuthStore.getState().user?.email ?? "" });
  signOut();
}

/**
 * The order matters: the withdrawal needs the session that clearAuth ends. If it fails, the user
 * stays signed in and the error goes to the action that runs this.
 */
async function withdrawAndSignOut(pending: PrimarySwitchPending): Promise<void> {
  await cancelSwitch(pending);
  await useAuthStore.getState().clearAuth();
}

function confirmSignOut(onPress: () => unknown): void {
  Alert.alert(t("primarySwitch.signOutConfirmTitle"), t("primarySwitch.signOutConfirmText"), [
    { text: t("primarySwitch.stay"), style: "cancel" },
    { text: t("primarySwitch.signOutAccount"), style: "destructive", onPress },
  ]);
}
