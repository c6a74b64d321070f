import { type BackListener, claimBack } from "../internal/backButton";

/** The phone's back button is Escape and the browser's own. */
export const BackHandler = {
  addEventListener: (_event: "hardwareBackPress", listener: BackListener) => claimBack("listener", listener),
  /** A page cannot close itself. */
  exitApp(): void {},
};
