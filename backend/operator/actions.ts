import { currentPin, endPinResetWait } from "../accounts/pin";
import type { Backend } from "../backend";
import { refuse } from "../core/refusal";
import { postNotice } from "../notices/notices";
import { awaitedCalls, placeCall } from "../phoneChecks/challenge";
import { endSwitchWait, loneWaitingPhone } from "../primarySwitch/timer";
import type { Account } from "../state/account";
import { hasStreaks, letDayPassIn } from "../streaks/operatorAction";
import { restartLog } from "../updates/log";

/** Something that the world outside can do to one account. It is a button under that account's name. */
export interface OperatorAction {
  label: string;
  /** The label of a text field before the button, for an action that needs one. */
  field?: string;
  /** Without it the action is always offered. */
  isOffered?(backend: Backend, account: Account): boolean;
  /** A refusal is shown on the page. */
  run(backend: Backend, account: Account, text: string): unknown;
}

/** A new action needs an entry here, and nothing else. */
export const OPERATOR_ACTIONS: readonly OperatorAction[] = [
  {
    label: "Send a notice",
    field: "Notice, in Markdown",
    run: (backend, account, text) =>
      postNotice(backend, account, { kind: "markdown", body: text.trim() || refuse("INPUT_INVALID") }),
  },
  {
    label: "Make an administrator",
    isOffered: (_, { role }) => role === "User",
    run(backend, account) {
      account.role = "Admin";
      restartLog(backend, account);
    },
  },
  {
    label: "Require a PIN",
    isOffered: (backend, account) => !account.pinRequired && !currentPin(backend, account),
    run(backend, account) {
      account.pinRequired = true;
      restartLog(backend, account);
    },
  },
  {
    label: "End the wait of the PIN reset",
    isOffered: (backend, account) => currentPin(backend, account)?.resetAt !== undefined,
    run: endPinResetWait,
  },
  {
    label: "End the wait of the new phone",
    isOffered: (_, account) => loneWaitingPhone(account) !== undefined,
    run: endSwitchWait,
  },
  {
    label: "Place the awaited call",
    isOffered: (backend, account) => awaitedCalls(backend, account).length > 0,
    run: (backend, account) => placeCall(backend, awaitedCalls(backend, account).at(-1)),
  },
  {
    label: "Let a day pass",
    field: "User name or group",
    isOffered: hasStreaks,
    run: letDayPassIn,
  },
];
