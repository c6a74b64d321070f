import { useState } from "react";
import { getOrCreateDeviceId } from "../../../session/device/deviceId";
import { applyAuthorization } from "../../../session/signIn/authResult";
import { recoverPassword } from "../../../session/signIn/newPasswordEntry";
import {
  forgetKeptRecovery,
  type RecoveryDraft,
  useRecoveryDraftStore,
} from "../../../session/signIn/recoveryDraft";

/** The last request of a recovery, which sets the password and signs in. */
export function useRecoverySubmit() {
  const [loading, setLoading] = useState(false);

  /** Never rejects: resolves to the error, or to nothing when all went well. */
  async function submit(
    { authHash, code, emailShown }: RecoveryDraft,
    newPassword: string,
    pin?: string,
  ): Promise<unknown> {
    if (!code) return undefined;
    setLoading(true);
    try {
      const deviceId = await getOrCreateDeviceId();
      const recovery = { authHash, code, newPassword, deviceId, pin };
      const authorization = await recoverPassword(emailShown, recovery);
      forgetKeptRecovery();
      await applyAuthorization(authorization);
      useRecoveryDraftStore.getState().clear();
      return undefined;
    } catch (error) {
      return error;
    } finally {
      setLoading(false);
    }
  }

  return { loading, submit };
}
