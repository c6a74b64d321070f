import { databaseItem } from "../../chatdata/db/databaseItem";
import { getStatus } from "../../foundation/errors/apiError";
import { create } from "../../platform/store";
import { keepForAccount } from "../../session/account/keepForAccount";
import { groupCallApi } from "../api/groupCallApi";
import {
  createGroupCallSnapshot,
  type GroupCallSnapshot,
  type KnownCalls,
  parseKnownCalls,
} from "./groupCallSnapshot";

export const useGroupCallStore = create<KnownCalls & GroupCallSnapshot>()((set) => ({
  ...parseKnownCalls(undefined),
  ...createGroupCallSnapshot({
    calls: keepForAccount(databaseItem("groupCalls"), parseKnownCalls, (known) => set(known)),
    api: groupCallApi,
    isNotFound: (error) => getStatus(error) === 404,
    warn: (message, error) => console.warn(message, error),
  }),
}));
