import { getItem, removeItem, setItem } from "../../platform/keyValueStore";

const WELCOME_PENDING_KEY = "welcomePending_v1";

// A greeting is not worth a failed sign-up, so nothing here rejects.
function logFailure(error: unknown): void {
  console.warn("[welcome] отметка недоступна:", error);
}

/** A sign-up calls this just before it signs the new user in. */
export function markWelcomePending(): Promise<void> {
  return setItem(WELCOME_PENDING_KEY, "1").catch(logFailure);
}

export async function shouldShowWelcome(): Promise<boolean> {
  return typeof (await getItem(WELCOME_PENDING_KEY).catch(logFailure)) === "string";
}

export function markWelcomeShown(): Promise<void> {
  return removeItem(WELCOME_PENDING_KEY).catch(logFailure);
}
