import type { MainRoutes } from "../../../routes/routes";

/** Something that waits for the user's answer. */
export interface Question {
  isOpen: boolean;
  /** The first one asks, and an answer may lead to the others. */
  screens: readonly (keyof MainRoutes)[];
  params?: object;
}

/**
 * The questions are ranked, and the first open one is asked. But whoever has answered one, and has not left its screens
 * yet, is asked nothing of a lower rank.
 */
export function questionToAsk(ranked: readonly Question[], stack: readonly string[]): Question | undefined {
  const first = ranked.find(({ isOpen, screens }) => isOpen || screens.some((name) => stack.includes(name)));
  return first?.isOpen ? first : undefined;
}
