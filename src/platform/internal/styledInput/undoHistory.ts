/** More than anybody steps back through; it bounds the memory of a long draft. */
const MAX_STEPS = 100;

/**
 * The texts that a field has held. The browser's own history is useless in a field whose content is replaced
 * under it. Changes of one `run` that follow each other, such as typed letters, are undone together.
 */
export function createUndoHistory() {
  let past: string[] = [];
  let future: string[] = [];
  let present = "";
  let lastRun: string | undefined;

  function step(from: string[], to: string[]): string | undefined {
    const text = from.pop();
    if (text === undefined) return undefined;
    to.push(present);
    present = text;
    lastRun = undefined;
    return text;
  }

  return {
    note(text: string, run?: string): void {
      if (text === present) return;
      if (run === undefined || run !== lastRun) past = [...past.slice(1 - MAX_STEPS), present];
      present = text;
      future = [];
      lastRun = run;
    },
    /** The last change came out as this text; it stays one step. */
    amend(text: string): void {
      present = text;
    },
    endRun(): void {
      lastRun = undefined;
    },
    clear(): void {
      [past, future, present, lastRun] = [[], [], "", undefined];
    },
    undo: () => step(past, future),
    redo: () => step(future, past),
  };
}

/** By the key's place too, since a Russian layout has no "z". */
export function historyCommandOf(event: Event): "undo" | "redo" | undefined {
  if (event instanceof InputEvent) {
    if (event.inputType === "historyUndo") return "undo";
    return event.inputType === "historyRedo" ? "redo" : undefined;
  }
  if (!(event instanceof KeyboardEvent) || !(event.ctrlKey || event.metaKey) || event.altKey)
    return undefined;
  const letter = /^[a-z]$/i.test(event.key) ? event.key.toUpperCase() : event.code.replace("Key", "");
  if (letter === "Z") return event.shiftKey ? "redo" : "undo";
  return letter === "Y" && event.ctrlKey ? "redo" : undefined;
}
