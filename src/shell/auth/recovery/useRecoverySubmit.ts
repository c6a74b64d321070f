import { useState } from "react";
import { getOrCreateDeviceId } from "../../../session/device/deviceId";
import { authApi } from "../../../session/signIn/authApi";
import { applyAuthorization } from "../../../session/signIn/authResult";
import { type RecoveryDraft, useRecoveryDraftStore } from "../../../session/signIn/recoveryDraft";

/** The last request of a recovery, which sets the password and signs in. */
export function useRecoverySubmit() {
  const [loading, setLoading] = useState(false);

  /** Never rejects: resolves to the error, or to nothing when all went well. */
  async function submit(
    { authHash, code }: RecoveryDraft,
    newPassword: string,
    pin?: string,
  ): Promise<unknown> {
    if (!code) return undefined;
    setLoading(true);
    try {
      const deviceId = await getOrCreateDeviceId();
      const { data } = await authApi.recoverPassword({ authHash, code, newPassword, deviceId, pin });
      await applyAuthorization(data);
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
