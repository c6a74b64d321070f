import { create } from "../../platform/store";

/** The address of a user who signs out in order to recover the account. The sign-in screen then opens the recovery. */
export const useRequestedRecoveryStore = create<{ email: string | null }>()(() => ({ email: null }));
