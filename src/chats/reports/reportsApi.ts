import { type ApiTransport, apiTransport } from "../../session/transport/apiTransport";
import type { ReportPeerRequest } from "../../wire/reports";

export type ReportsApi = ReturnType<typeof createReportsApi>;

export function createReportsApi({ post }: ApiTransport) {
  return {
    reportPeer: async (request: ReportPeerRequest) => (await post("/api/account.reportPeer", request)).data,
  };
}

export const reportsApi = createReportsApi(apiTransport);
