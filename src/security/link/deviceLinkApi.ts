import { type ApiTransport, lastingTransport } from "../../session/transport/apiTransport";
import type { LinkApplication, TokenOrCode } from "../../wire/linking";
import type { TransferEnvelope } from "../../wire/transfer";

export function createDeviceLinkApi({ get, post }: ApiTransport) {
  return {
    exportToken: (application: LinkApplication) => post("/api/auth.exportLinkToken", application),
    importToken: (token: string, secret: string) => post("/api/auth.importLinkToken", { token, secret }),
    getRequest: (query: TokenOrCode) => post("/api/account.getLinkRequest", query),
    accept: (linkId: string) => post("/api/account.acceptLinkToken", { linkId }),
    getState: (linkId: string) => get("/api/account.getLinkState", { params: { linkId } }),
    getTransferUploadUrl: (linkId: string, size: number) =>
      post("/api/account.getLinkTransferUploadUrl", { linkId, size }),
    setTransfer: (linkId: string, transfer: TransferEnvelope | null) =>
      post("/api/account.setLinkTransfer", { linkId, transfer }),
    getTransfer: () => get("/api/account.getLinkTransfer"),
  };
}

export const deviceLinkApi = createDeviceLinkApi(lastingTransport);
