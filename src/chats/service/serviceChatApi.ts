/*
 * Wraps the three service chat endpoints over a given transport, and exports one instance bound to
 * the app's own.
 */
import { type ApiTransport, apiTransport } from "../../session/transport/apiTransport";

const HISTORY_PAGE_SIZE = 30;

export function createServiceChatApi({ post }: ApiTransport) {
  return {
    // The answer is handed on unchecked; the store's `fetchPage` checks its shape and signatures.
    getHistory: async (offsetSeq?: number, limit = HISTORY_PAGE_SIZE) =>
      (await post("/api/service.getHistory", { offsetSeq, limit })).data,
    readHistory: (maxSeq: number) => post("/api/service.readHistory", { maxSeq }),
    deleteChat: () => post("/api/service.deleteChat", {}),
  };
}

export const serviceChatApi = createServiceChatApi(apiTransport);
