/*
 * Derives the app's current stage from the account and PIN stores, without keeping any state of
 * its own.
 */
import { useAuthStore } from "../../session/account/authStore";
import { type AppStage, stageFor } from "../../session/account/stage";
import { useAccountPinStore } from "../../session/pin/accountPinStore";
import { type PinSetupStage, pinSetupStage } from "../../session/pin/pinRules";

export function usePinStage(): PinSetupStage {
  const pinState = useAccountPinStore((store) => store.state);
  return useAuthStore(({ user, deviceRole, pinSetupPostponed }) =>
    pinSetupStage(user, deviceRole, pinState, pinSetupPostponed),
  );
}

export function useAppStage(): AppStage {
  const sessionStage = useAuthStore(({ user, deviceRole }) => stageFor(user, deviceRole));
  // A missing PIN holds back only the main stage; any other stage passes through unchanged, even
  // when a PIN is required.
  const mustSetPin = usePinStage() === "required";
  return sessionStage === "main" && mustSetPin ? "pinSetup" : sessionStage;
}
