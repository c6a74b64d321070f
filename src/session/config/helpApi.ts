/*
 * Fetches the two configurations and unwraps their answers: the whole body for one, only its
 * `config` member, still unmerged, for the other.
 */
import type { AppConfigQuery } from "../../wire/help";
import { type ApiTransport, lastingTransport } from "../transport/apiTransport";

export function createHelpApi({ get }: ApiTransport) {
  return {
    getConfig: async () => (await get("/api/help.getConfig")).data,
    getAppConfig: async (params: AppConfigQuery) =>
      (await get("/api/help.getAppConfig", { params })).data.config,
  };
}

export const helpApi = createHelpApi(lastingTransport);
