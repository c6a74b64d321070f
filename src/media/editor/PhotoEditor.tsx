// The photo editor: crop, text and ink over a working copy of the photo, kept as a document with an undo
// history and turned into pixels only when it is saved. It is loaded when it is first opened.
import { useEffect, useEffectEvent, useLayoutEffect, useState } from "react";
import { ActivityIndicator, StyleSheet, View } from "../../foundation/trackedToolkit";
import { onHistoryKey } from "../../platform/deskInput";
import { keepOwnScale } from "../../platform/ownScale";
import type { EdgeInsets } from "../../platform/safeArea";
import { useShallow, useStore } from "../../platform/store";
import { AppModal } from "../../uikit/modals/AppModal";
import { EDITOR_COLORS } from "./controls/editorColors";
import { useToolColumn } from "./controls/toolColumn";
import { canRedo, canUndo } from "./document/session";
import { DoneButton, EditorHeader } from "./EditorChrome";
import { isLocked } from "./editorStore";
import { CropTab, DrawTab, TextEntry, TextTab } from "./editorTabs";
import { close, type Editing, save } from "./leaveEditor";
import type { PhotoEditResult, PhotoEditTarget } from "./photoEdit";
import { useBlurCopy } from "./useBlurCopy";
import { useEditing } from "./useEditing";

export interface PhotoEditorProps {
  /** Every new value opens the editor afresh. */
  target: PhotoEditTarget | null;
  onDone(result: PhotoEditResult): void;
  onCancel(): void;
}

/**
 * Until useEditing has the photo ready, editing is empty and Loading stands in. After that,
 * Workspace takes over with the same onClose, which also serves the modal's own request to close,
 * such as the back button.
 */
export function PhotoEditor({ target, onDone, onCancel }: PhotoEditorProps) {
  const editing = useEditing(target, { onDone, onCancel });
  const isOpen = target !== null;
  const paddingRight = useToolColumn();
  // What keepOwnScale returns becomes the effect's cleanup, run on closing or unmounting. It
  // depends on isOpen and not on target, so changing one photo for another does not let go in
  // between.
  useLayoutEffect(() => (isOpen ? keepOwnScale() : undefined), [isOpen]);
  // While loading there are no steps to lose, so it cancels without asking.
  const onClose = () => (editing ? close(editing) : onCancel());
  return (
    <AppModal visible={isOpen} animationType="fade" onRequestClose={onClose}>
      {(insets) => (
        <View
          testID="photo-editor"
          style={[styles.screen, { paddingTop: insets.top, paddingBottom: insets.bottom, paddingRight }]}
        >
          {editing ? (
            <Workspace editing={editing} insets={insets} onClose={onClose} />
          ) : (
            <Loading insets={insets} onClose={onClose} />
          )}
        </View>
      )}
    </AppModal>
  );
}

interface BodyProps {
  insets: EdgeInsets;
  onClose(): void;
}

/**
 * Shows the same header and Done button as Workspace, with everything but Close disabled, so the
 * controls do not jump when the photo is ready.
 */
function Loading({ insets, onClose }: BodyProps) {
  return (
    <>
      <EditorHeader tab="crop" onClose={onClose} />
      <ActivityIndicator color={EDITOR_COLORS.content} style={styles.indicator} />
      <DoneButton bottomInset={insets.bottom} busy={false} />
    </>
  );
}

function Workspace({ editing, insets, onClose }: BodyProps & { editing: Editing }) {
  const { editor, photo } = editing;
  // The selector builds a new object at each call. Comparing its fields with useShallow keeps
  // changes elsewhere in the state, such as a stroke in progress, from drawing all this again.
  const { tab, exporting, locked, mayUndo, mayRedo } = useStore(
    editor.state,
    useShallow((state) => ({
      tab: state.tab,
      exporting: state.exporting,
      locked: isLocked(state),
      mayUndo: canUndo(state.session),
      mayRedo: canRedo(state.session),
    })),
  );
  const blur = useBlurCopy(photo.image, editor);
  // Reported by the text tab, so that the text entry ends above its toolbar: a height of 100 and
  // an inset of 34 give a bottom of 134. Beside a tool column it is 0.
  const [toolbarHeight, setToolbarHeight] = useState(0);
  const toolColumn = useToolColumn();
  // Decides once for the header's buttons and the history keys, so a locked editor refuses both
  // alike.
  const steps = {
    undo: locked || !mayUndo ? undefined : editor.undo,
    redo: locked || !mayRedo ? undefined : editor.redo,
  };
  // Reads the steps of the latest render. The key listener can therefore be added once, on
  // mounting, without acting on an outdated lock or history.
  const step = useEffectEvent((command: keyof typeof steps) => steps[command]?.());
  useEffect(() => onHistoryKey(step), []);
  const tabProps = { editor, image: photo.image, blur, exporting };

  return (
    <>
      <EditorHeader
        tab={tab}
        onClose={onClose}
        onTab={locked ? undefined : editor.switchTab}
        onUndo={steps.undo}
        onRedo={steps.redo}
      />
      {tab === "crop" && <CropTab {...tabProps} />}
      {tab === "text" && <TextTab {...tabProps} onToolbarHeight={setToolbarHeight} />}
      {tab === "draw" && <DrawTab {...tabProps} />}
      <DoneButton
        bottomInset={insets.bottom}
        busy={exporting}
        onPress={locked ? undefined : () => void save(editing, blur)}
      />
      <TextEntry
        editor={editor}
        top={insets.top}
        right={toolColumn}
        bottom={toolColumn ? 0 : toolbarHeight + insets.bottom}
      />
    </>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1, backgroundColor: EDITOR_COLORS.background, userSelect: "none" },
  indicator: { flex: 1 },
});
