export type ActionState = "idle" | "chosen" | "dimmed";

/** The state of one of several buttons of which the user picks one. */
export function actionState<Key>(chosen: Key | null, key: Key): ActionState {
  if (chosen === null) return "idle";
  return chosen === key ? "chosen" : "dimmed";
}
