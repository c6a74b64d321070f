export const HISTORY_LIMIT = 50;

export interface EditHistory<Doc> {
  /** The oldest first. */
  past: readonly Doc[];
  present: Doc;
  /** The next redo first. */
  future: readonly Doc[];
}

export function initHistory<Doc>(present: Doc): EditHistory<Doc> {
  return { past: [], present, future: [] };
}

/** A step that changes nothing adds no entry, and leaves the redo as it is. */
export function commit<Doc>(
  history: EditHistory<Doc>,
  next: Doc,
  isSame: (a: Doc, b: Doc) => boolean,
): EditHistory<Doc> {
  if (isSame(history.present, next)) return history;
  return { past: [...history.past, history.present].slice(-HISTORY_LIMIT), present: next, future: [] };
}

export function undo<Doc>(history: EditHistory<Doc>): EditHistory<Doc> {
  const present = history.past.at(-1);
  if (present === undefined) return history;
  return { past: history.past.slice(0, -1), present, future: [history.present, ...history.future] };
}

export function redo<Doc>(history: EditHistory<Doc>): EditHistory<Doc> {
  const [present, ...future] = history.future;
  if (present === undefined) return history;
  return { past: [...history.past, history.present], present, future };
}
