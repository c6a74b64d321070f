import { type DocChange, type EditDoc, sameDoc } from "./editDoc";
import { commit, type EditHistory, initHistory, redo, undo } from "./history";

/** The undo history and the one gesture that may be running, which enters it as a single step. */
export interface EditSession {
  history: EditHistory<EditDoc>;
  /** The document as the running gesture found it. */
  start: EditDoc | null;
  /** The running gesture's latest preview. */
  live: EditDoc | null;
}

/** How a stage or a slider reports a gesture. Each change describes the whole gesture so far. */
export interface GestureCallbacks {
  onBegin(): void;
  onUpdate(change: DocChange): void;
  onEnd(): void;
}

const atRest = (history: EditHistory<EditDoc>): EditSession => ({ history, start: null, live: null });

export const initSession = (doc: EditDoc) => atRest(initHistory(doc));

export const sessionDoc = ({ live, history }: EditSession) => live ?? history.present;

export function applyStep({ history }: EditSession, step: DocChange): EditSession {
  return atRest(commit(history, step(history.present), sameDoc));
}

export function beginGesture(session: EditSession): EditSession {
  return session.start ? session : { ...session, start: sessionDoc(session), live: null };
}

export function updateGesture(session: EditSession, change: DocChange): EditSession {
  return session.start ? { ...session, live: change(session.start) } : session;
}

export function endGesture(session: EditSession): EditSession {
  return session.start ? applyStep(session, () => sessionDoc(session)) : session;
}

export const undoSession = ({ history }: EditSession) => atRest(undo(history));
export const redoSession = ({ history }: EditSession) => atRest(redo(history));

export const canUndo = ({ history }: EditSession) => history.past.length > 0;
export const canRedo = ({ history }: EditSession) => history.future.length > 0;
