/*
 * Checks which question `questionToAsk` picks from three ranked ones. Each row gives the open
 * questions, the screens above `Main`, and the first screen of the expected question, or undefined
 * for none.
 */
import { expect, it } from "vitest";
import { type Question, questionToAsk } from "./questions";

const [REQUEST, DENIED, BACKUP, PIN] = [
  "PrimarySwitchRequest",
  "PrimarySwitchDenied",
  "RestoreBackup",
  "PinSetup",
] as const;

it.each<[string, string[], string[], string | undefined]>([
  ["nothing while all is answered", [], [], undefined],
  ["the most pressing one", [BACKUP, PIN], [], BACKUP],
  ["it again when its screen has gone", [BACKUP], ["ChatThread"], BACKUP],
  ["it again when its screen is covered", [BACKUP], [BACKUP, "ChatThread"], BACKUP],
  ["a more pressing one over it", [REQUEST, PIN], [PIN], REQUEST],
  ["no other while the result of an answer shows", [PIN], [BACKUP], undefined],
  ["no other on the screens to which an answer has led", [PIN], [DENIED, "PasswordSetup"], undefined],
  ["a new one of the same kind there", [REQUEST], [DENIED, "PasswordSetup"], REQUEST],
])("asks %s", (_, open, stack, asked) => {
  // The order here is the rank. With only `PinSetup` open and `RestoreBackup` on the stack, the
  // backup is found first but is not open, so nothing is asked.
  const ranked: Question[] = [
    { screens: [REQUEST, DENIED], isOpen: open.includes(REQUEST) },
    { screens: [BACKUP], isOpen: open.includes(BACKUP) },
    { screens: [PIN], isOpen: open.includes(PIN) },
  ];
  expect(questionToAsk(ranked, ["Main", ...stack])?.screens[0]).toBe(asked);
});
