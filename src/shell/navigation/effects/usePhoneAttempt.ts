import { useEffect } from "react";
import { readKeptAttempt } from "../../../profile/phone/flow/keptAttempt";
import { supersedable } from "../../supersedable";
import { openRoute } from "../navigationRef";

/** Goes on with a number that was being proved when the app was closed, as it often is during the call. */
export function usePhoneAttempt(isInMain: boolean): void {
  useEffect(() => {
    if (!isInMain) return;
    return supersedable(async (isWanted) => {
      if ((await readKeptAttempt()) && isWanted()) openRoute("PhoneVerification");
    });
  }, [isInMain]);
}
