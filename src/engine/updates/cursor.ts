import { getItem, setItem } from "../../platform/keyValueStore";
import { accountStorageKeyFor } from "../../session/account/accountScope";

// By its owner, not by the active account: a save may land after another user has signed in.
const cursorKey = (owner: string) => accountStorageKeyFor("updatesCursor", owner);

/** The position up to which the device has applied the account's log; null before the first catch-up. */
export const loadUpdatesCursor = (owner: string) => getItem(cursorKey(owner));
export const saveUpdatesCursor = (owner: string, pts: string) => setItem(cursorKey(owner), pts);
