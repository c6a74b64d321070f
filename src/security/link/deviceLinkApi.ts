import { type ApiTransport, lastingTransport } from "../../session/transport/apiTransport";
import type { LinkApplication, TokenOrCode } from "../../wire/linking";
import type { TransferEnvelope } from "../../wire/transfer";

export function createDeviceLinkApi({ get, post, postUntilAnswered }: ApiTransport) {
  return {
    exportToken: (application: LinkApplication) => post("/api/auth.exportLinkToken", application),
    /** The phone may accept the code just when an answer is lost. The device is let in then, and the server says so again. */
    importToken: (token: string, secret: string) =>
      postUntilAnswered("/api/auth.importLinkToken", { token, secret }),
    getRequest: (query: TokenOrCode) => post("/api/account.getLinkRequest", query),
    /** An accepted code is refused, so nobody could let the tablet in once more to send it the history. */
    accept: (linkId: string) => postUntilAnswered("/api/account.acceptLinkToken", { linkId }),
    getState: (linkId: string) => get("/api/account.getLinkState", { params: { linkId } }),
    getTransferUploadUrl: (linkId: string, size: number) =>
      post("/api/account.getLinkTransferUploadUrl", { linkId, size }),
    setTransfer: (linkId: string, transfer: TransferEnvelope | null) =>
      post("/api/account.setLinkTransfer", { linkId, transfer }),
    getTransfer: () => get("/api/account.getLinkTransfer"),
  };
}

export const deviceLinkApi = createDeviceLinkApi(lastingTransport);
