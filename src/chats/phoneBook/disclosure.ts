import { isRecord, parseJson } from "../../foundation/json";
import { getItem, setItem } from "../../platform/keyValueStore";
import type { PermissionStatus } from "../../platform/permissions";
import { create } from "../../platform/store";
import { logContacts } from "./log";

/** The answers belong to the device, so signing out leaves them. */
const STORAGE_KEY = "contactsDisclosure.state";

export interface DisclosureState {
  /** The user has accepted the card once, and the system's request followed. */
  systemAsked: boolean;
  /** The user's last answer put the card off. */
  deferred: boolean;
}

export const EMPTY_DISCLOSURE_STATE: DisclosureState = { systemAsked: false, deferred: false };

/** `hosts` counts the mounted places that can show the card. */
export const useContactsDisclosurePrompt = create(() => ({ visible: false, hosts: 0 }));

const waitingRequests: ((answer: boolean) => void)[] = [];

export function parseDisclosureState(text: string | null | undefined): DisclosureState {
  const stored = parseJson(text);
  if (!isRecord(stored)) return EMPTY_DISCLOSURE_STATE;
  return { systemAsked: stored.systemAsked === true, deferred: stored.deferred === true };
}

/** A deferral silences only the flows that the user did not start. */
export function contactsDisclosureAction(
  permission: PermissionStatus,
  { systemAsked, deferred }: DisclosureState,
  interactive: boolean,
): "proceed" | "disclose" | "skip" {
  if (permission !== "denied" || systemAsked) return "proceed";
  return deferred && !interactive ? "skip" : "disclose";
}

/** Whether the system may be asked for the contacts. The card that explains the upload comes first. */
export async function confirmContactsDisclosure(
  permission: PermissionStatus,
  interactive: boolean,
): Promise<boolean> {
  const action = contactsDisclosureAction(permission, await readState(), interactive);
  logContacts(`пояснение: ${action} (interactive=${interactive})`);
  if (action !== "disclose") return action === "proceed";
  if (useContactsDisclosurePrompt.getState().hosts === 0) {
    logContacts("пояснение: окно показать негде");
    return false;
  }

  const accepted = await showCard();
  logContacts(`ответ на пояснение: ${accepted ? "продолжить" : "не сейчас"}`);
  await mergeState(accepted ? { systemAsked: true, deferred: false } : { deferred: true });
  return accepted;
}

export function answerContactsDisclosure(answer: boolean): void {
  const requests = waitingRequests.splice(0);
  useContactsDisclosurePrompt.setState({ visible: false });
  for (const resolve of requests) resolve(answer);
}

export function registerContactsDisclosureHost(): () => void {
  const count = (change: number) =>
    useContactsDisclosurePrompt.setState(({ hosts }) => ({ hosts: Math.max(0, hosts + change) }));
  count(1);
  return () => count(-1);
}

function showCard(): Promise<boolean> {
  return new Promise((resolve) => {
    waitingRequests.push(resolve);
    useContactsDisclosurePrompt.setState({ visible: true });
  });
}

function readState(): Promise<DisclosureState> {
  return getItem(STORAGE_KEY).then(parseDisclosureState, () => EMPTY_DISCLOSURE_STATE);
}

async function mergeState(change: Partial<DisclosureState>): Promise<void> {
  try {
    await setItem(STORAGE_KEY, JSON.stringify({ ...(await readState()), ...change }));
  } catch (error) {
    console.warn("[contacts] состояние пояснения не записалось:", error);
  }
}
