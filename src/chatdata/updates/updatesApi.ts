/*
 * Fetches the current updates state and the pages of updates after a given position. The transport
 * is passed in, so the same calls can run over another one, and callers get the response data
 * without its envelope.
 */
import { type ApiTransport, apiTransport } from "../../session/transport/apiTransport";
import { UPDATES_PAGE_SIZE } from "../../wire/constants";
import type { DifferencePage, UpdatesState } from "../../wire/updates";

export const UPDATES_DIFFERENCE_LIMIT = UPDATES_PAGE_SIZE;

export interface UpdatesApi {
  getState(): Promise<UpdatesState>;
  getDifference(pts: string | null | undefined, limit?: number): Promise<DifferencePage>;
}

export function createUpdatesApi(transport: ApiTransport): UpdatesApi {
  return {
    async getState() {
      return (await transport.get("/api/updates.getState")).data;
    },
    async getDifference(pts, limit = UPDATES_DIFFERENCE_LIMIT) {
      // Without a position the parameter is left out altogether; an empty string still counts as
      // one.
      const params = typeof pts === "string" ? { pts, limit } : { limit };
      return (await transport.get("/api/updates.getDifference", { params })).data;
    },
  };
}

export const updatesApi = createUpdatesApi(apiTransport);
