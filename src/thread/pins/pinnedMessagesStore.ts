import { deleteKv, deleteKvByPrefix, getKv, setKv } from "../../chatdata/db/forwarded";
import { chatApi } from "../../engine/chatApi";
import { create } from "../../platform/store";
import { createPinnedMessages, type PinOperations, type PinsByConversation } from "./pinnedMessages";

export const usePinnedMessagesStore = create<PinsByConversation & PinOperations>()((set, get) => ({
  pins: {},
  ...createPinnedMessages({
    get,
    set,
    kv: { get: getKv, set: setKv, remove: deleteKv, removeByPrefix: deleteKvByPrefix },
    api: chatApi,
  }),
}));
