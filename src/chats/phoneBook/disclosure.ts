import { quietly } from "../../foundation/async/quietly";
import { isRecord } from "../../foundation/json";
import { keepValue } from "../../foundation/keepValue";
import { deviceItem } from "../../foundation/places";
import type { PermissionStatus } from "../../platform/permissions";
import { create } from "../../platform/store";
import { onSignOut } from "../../session/account/stay";
import { logContacts } from "./log";

/** The answers belong to the device, so signing out leaves them. */
const STORAGE_KEY = "contactsDisclosure.state";

export interface DisclosureState {
  /** The user has accepted the card once, and the system's request followed. */
  systemAsked: boolean;
  /** The user's last answer put the card off. */
  deferred: boolean;
}

/** `hosts` counts the mounted places that can show the card. */
export const useContactsDisclosurePrompt = create(() => ({ visible: false, hosts: 0 }));

/** Undefined when the user has left without an answer. */
type Answer = boolean | undefined;

const waitingRequests: ((answer: Answer) => void)[] = [];

function parseDisclosureState(stored: unknown): DisclosureState {
  const { systemAsked, deferred } = isRecord(stored) ? stored : {};
  return { systemAsked: systemAsked === true, deferred: deferred === true };
}

const kept = keepValue(deviceItem(STORAGE_KEY), parseDisclosureState);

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
  await quietly(kept.read());
  const action = contactsDisclosureAction(permission, kept.known, interactive);
  logContacts(`пояснение: ${action} (interactive=${interactive})`);
  if (action !== "disclose") return action === "proceed";
  if (useContactsDisclosurePrompt.getState().hosts === 0) {
    logContacts("пояснение: окно показать негде");
    return false;
  }

  const accepted = await showCard();
  if (accepted === undefined) return false;
  logContacts(`ответ на пояснение: ${accepted ? "продолжить" : "не сейчас"}`);
  const answer = accepted ? { systemAsked: true, deferred: false } : { deferred: true };
  await quietly(kept.change((state) => ({ ...state, ...answer })));
  return accepted;
}

export function answerContactsDisclosure(answer: Answer): void {
  const requests = waitingRequests.splice(0);
  useContactsDisclosurePrompt.setState({ visible: false });
  for (const resolve of requests) resolve(answer);
}

onSignOut(() => answerContactsDisclosure(undefined));

export function registerContactsDisclosureHost(): () => void {
  const count = (change: number) =>
    useContactsDisclosurePrompt.setState(({ hosts }) => ({ hosts: Math.max(0, hosts + change) }));
  count(1);
  return () => count(-1);
}

function showCard(): Promise<Answer> {
  return new Promise((resolve) => {
    waitingRequests.push(resolve);
    useContactsDisclosurePrompt.setState({ visible: true });
  });
}
