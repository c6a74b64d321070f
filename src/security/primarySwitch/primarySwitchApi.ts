/*
 * Binds the steps of a primary switch to their server paths over a transport that is passed in,
 * and exports one instance bound to the app's own. Reads go through get and ordinary steps through
 * post. The calls that settle a switch, which are the approval, the cancellation and both
 * confirmations, go through postUntilAnswered instead.
 */
import { type ApiTransport, apiTransport } from "../../session/transport/apiTransport";
import type { PhoneMethod } from "../../wire/phoneCheck";
import type { TransferEnvelope } from "../../wire/transfer";

export function createPrimarySwitchApi({ get, post, postUntilAnswered }: ApiTransport) {
  return {
    get: () => get("/api/account.getPrimarySwitch"),
    request: () => post("/api/account.requestPrimarySwitch"),
    setKey: (switchId: string, publicKey: string) =>
      post("/api/account.setPrimarySwitchKey", { switchId, publicKey }),
    getTransferUploadUrl: (switchId: string, size: number) =>
      post("/api/account.getTransferUploadUrl", { switchId, size }),
    cancelTransfer: (switchId: string) => post("/api/account.cancelTransfer", { switchId }),
    approve: (switchId: string, transfer: TransferEnvelope | null) =>
      postUntilAnswered("/api/account.approvePrimarySwitch", { switchId, transfer }),
    cancel: (switchId: string) => postUntilAnswered("/api/account.cancelPrimarySwitch", { switchId }),
    getTransferDownloadUrl: (switchId: string) =>
      get("/api/account.getTransferDownloadUrl", { params: { switchId } }),
    // Its answer carries the authHash that getCodeStatus and confirmCode need, so it must come
    // before them. The PIN goes with the switchId and needs no such step.
    sendCode: (codeType: PhoneMethod) => post("/api/account.sendPrimarySwitchCode", { codeType }),
    getCodeStatus: (authHash: string) =>
      get("/api/account.getPrimarySwitchCodeStatus", { params: { authHash } }),
    confirmCode: (authHash: string, code: string) =>
      postUntilAnswered("/api/account.confirmPrimarySwitchCode", { authHash, code }),
    confirmPin: (switchId: string, pin: string) =>
      postUntilAnswered("/api/account.confirmPrimarySwitchPin", { switchId, pin }),
  };
}

export const primarySwitchApi = createPrimarySwitchApi(apiTransport);
