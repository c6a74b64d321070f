import { isRouteAvailable } from "../../routes/routes";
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
  // Without a screen to set the PIN on, the demand would lock the user out for good.
  const mustSetPin = usePinStage() === "required" && isRouteAvailable("PinSetupRequired");
  return sessionStage === "main" && mustSetPin ? "pinSetup" : sessionStage;
}
