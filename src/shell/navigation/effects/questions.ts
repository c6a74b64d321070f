import type { MainRoutes } from "../../../routes/routes";

/** Something that waits for the user's answer. */
export interface Question {
  isOpen: boolean;
  /** The first one asks, and an answer may lead to the others. */
  screens: readonly (keyof MainRoutes)[];
  params?: object;
  /** The user must see it at once, so neither a window nor a card may lie over it. */
  isUrgent?: boolean;
}

/** Whoever has answered a question, but has not left its screens yet, is still busy with it. */
export const isInForce =
  (stack: readonly string[]) =>
  ({ isOpen, screens }: Question) =>
    isOpen || screens.some((name) => stack.includes(name));

/** The questions are ranked. The first open one is asked, unless the user is still busy with one of a higher rank. */
export function questionToAsk(ranked: readonly Question[], stack: readonly string[]): Question | undefined {
  const first = ranked.find(isInForce(stack));
  return first?.isOpen ? first : undefined;
}
