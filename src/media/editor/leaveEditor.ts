/*
 * Handles the two ways out of the editor, closing and saving. Each ends in at most one call of
 * `onCancel` or `onDone`, or leaves the editor open. Saving exports only a document that differs
 * from both the bare photo and the earlier edit, and holds the `exporting` flag meanwhile, which
 * makes `close` do nothing. Dialogs, fonts and the export all take time, so `isAlive` is asked
 * again after each of them.
 */
import { alertFailure } from "../../foundation/errors/alertFailure";
import { t } from "../../foundation/i18n/translate";
import { Alert } from "../../foundation/trackedToolkit";
import type { Surface } from "../../platform/canvas";
import { removeTemp } from "../mediaFiles";
import { type EditDoc, isEdited, sameDoc } from "./document/editDoc";
import { canUndo } from "./document/session";
import { type EditorStore, isLocked } from "./editorStore";
import { exportEditedPhoto } from "./exportPhoto";
import type { LoadedPhoto } from "./openPhoto";
import type { PhotoEditResult } from "./photoEdit";
import { ensureFonts } from "./text/fontLoader";
import { docFonts } from "./text/textObjects";

/** One opening of the editor, from the moment at which its photo is there. */
export interface Editing {
  photo: LoadedPhoto;
  editor: EditorStore;
  /** False once the editor has closed or moved on to another photo. */
  isAlive(): boolean;
  onDone(result: PhotoEditResult): void;
  onCancel(): void;
}

export function close({ editor, isAlive, onCancel }: Editing): void {
  const { exporting, draft, session } = editor.state.getState();
  if (exporting) return;
  // An open draft takes up this press, and the editor stays; leaving needs another one.
  if (draft) editor.finishEditing();
  else if (!canUndo(session)) onCancel();
  else {
    confirmDiscard(() => {
      // The answer may come much later, so the state is read afresh instead of using the values
      // from above.
      if (isAlive() && !editor.state.getState().exporting) onCancel();
    });
  }
}

/** Never fails. */
export async function save(editing: Editing, blurCopy: Surface | null): Promise<void> {
  const { photo, editor } = editing;
  if (isLocked(editor.state.getState())) return;
  const doc = editor.state.getState().session.history.present;
  if (!isEdited(doc)) return editing.onDone({ kind: "reverted", originalPath: photo.originalPath });
  // The result of the earlier edit still holds, so there is nothing to export.
  if (photo.unchangedFrom && sameDoc(doc, photo.unchangedFrom)) return editing.onCancel();

  // A finger may still be down; its preview is not what is saved.
  editor.step(() => doc);
  // Set before the first wait, and cleared in `finally` also when the user refuses the system
  // font, so that editing can go on.
  editor.state.setState({ exporting: true });
  try {
    if (await fontsAreSettled(editing, doc)) await exportAndHandOver(editing, doc, blurCopy);
  } catch (error) {
    console.warn("[photoEdit] экспорт не удался", error);
    if (editing.isAlive()) alertFailure(error, t("photoEdit.saveFailed"));
  } finally {
    editor.state.setState({ exporting: false });
  }
}

async function fontsAreSettled({ isAlive }: Editing, doc: EditDoc): Promise<boolean> {
  const failed = await ensureFonts(docFonts(doc));
  // The second check covers the time the question was open. With no failed fonts nothing is asked.
  return isAlive() && (failed.length === 0 || (await confirmSystemFont())) && isAlive();
}

async function exportAndHandOver(
  { photo, isAlive, onDone }: Editing,
  doc: EditDoc,
  blurCopy: Surface | null,
) {
  const file = await exportEditedPhoto(photo.image, doc, blurCopy);
  // Nobody will receive this file any more, so it is deleted here.
  if (!isAlive()) return removeTemp(file.path);
  // Must come before `onDone`: the result carries `sourcePath`, and a `release` without this mark
  // would delete a working copy made for this opening.
  photo.handOver();
  onDone({
    kind: "edited",
    ...file,
    edit: { originalPath: photo.originalPath, sourcePath: photo.sourcePath, doc },
  });
}

function confirmDiscard(onDiscard: () => void): void {
  Alert.alert(t("photoEdit.discardTitle"), t("photoEdit.discardText"), [
    { text: t("photoEdit.keepEditing"), style: "cancel" },
    { text: t("photoEdit.discard"), style: "destructive", onPress: onDiscard },
  ]);
}

function confirmSystemFont(): Promise<boolean> {
  return new Promise((answer) => {
    // Dismissing the dialog has to answer too, or `save` would wait forever with `exporting` set.
    const refuse = () => answer(false);
    Alert.alert(
      t("photoEdit.fontFailedTitle"),
      t("photoEdit.fontFailedText"),
      [
        { text: t("photoEdit.cancel"), style: "cancel", onPress: refuse },
        { text: t("photoEdit.fontFailedContinue"), onPress: () => answer(true) },
      ],
      { cancelable: true, onDismiss: refuse },
    );
  });
}
