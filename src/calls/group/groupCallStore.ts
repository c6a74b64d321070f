import { getKv, setKv } from "../../chatdata/db/forwarded";
import { getStatus } from "../../foundation/errors/apiError";
import { create } from "../../platform/store";
import { ensureAccountScope } from "../../session/account/accountScope";
import { groupCallApi } from "../api/groupCallApi";
import {
  createGroupCallSnapshot,
  type GroupCallSnapshot,
  type GroupCallSnapshotState,
} from "./groupCallSnapshot";

export const useGroupCallStore = create<GroupCallSnapshotState & GroupCallSnapshot>()((set, get) => ({
  live: {},
  summaries: {},
  hydrated: false,
  ...createGroupCallSnapshot({
    state: { get, set },
    kv: () => ({ get: async (key) => ((await ensureAccountScope()) ? getKv(key) : null), set: setKv }),
    api: groupCallApi,
    isNotFound: (error) => getStatus(error) === 404,
    warn: (message, error) => console.warn(message, error),
  }),
}));
