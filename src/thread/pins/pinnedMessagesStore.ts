import { deleteKv, deleteKvByPrefix, getKv, setKv } from "../../chatdata/db/forwarded";
import { chatApi } from "../../engine/chatApi";
import { createAccountStore } from "../../session/account/accountStore";
import { createPinnedMessages, type PinOperations, type PinsByConversation } from "./pinnedMessages";

export const usePinnedMessagesStore = createAccountStore<PinsByConversation & PinOperations>((set, get) => ({
  pins: {},
  ...createPinnedMessages({
    get,
    set,
    kv: { get: getKv, set: setKv, remove: deleteKv, removeByPrefix: deleteKvByPrefix },
    api: chatApi,
  }),
}));
