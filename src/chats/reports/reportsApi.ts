/*
 * Posts a report through the transport it is given and returns only the `data` of the answer; a
 * rejection passes on to the caller.
 */
import { type ApiTransport, apiTransport } from "../../session/transport/apiTransport";
import type { ReportPeerRequest } from "../../wire/reports";

export type ReportsApi = ReturnType<typeof createReportsApi>;

export function createReportsApi({ postUntilAnswered }: ApiTransport) {
  return {
    reportPeer: async (request: ReportPeerRequest) =>
      (await postUntilAnswered("/api/account.reportPeer", request)).data,
  };
}

export const reportsApi = createReportsApi(apiTransport);
