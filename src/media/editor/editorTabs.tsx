// Each tab joins a stage and a toolbar to the editor's state. The toolbars are memoised: the document
// changes with every move of a finger, and they must not be drawn anew each time.
import { type ReactNode, useMemo } from "react";
import { ScrollView, StyleSheet } from "../../foundation/trackedToolkit";
import { KeepsFocus } from "../../platform/keepsFocus";
import { useSafeAreaInsets } from "../../platform/safeArea";
import { useShallow, useStore } from "../../platform/store";
import { DISABLED_OPACITY, EDITOR_COLORS } from "./controls/editorColors";
import { useToolColumn } from "./controls/toolColumn";
import { CropStage } from "./crop/CropStage";
import { CropToolbar } from "./crop/CropToolbar";
import { applyAspect, flipCrop, resetCrop, rotateQuarter, setStraighten } from "./crop/crop";
import { HEADER_HEIGHT } from "./EditorChrome";
import { type EditorStore, selectedObject, shownDoc, shownTool } from "./editorStore";
import { DrawStage } from "./ink/DrawStage";
import { DrawToolbar } from "./ink/DrawToolbar";
import type { StageProps } from "./stage/Stage";
import { usePhotoEditFonts } from "./text/fontLoader";
import { TextEditOverlay, type TextEditOverlayProps } from "./text/TextEditOverlay";
import { TextStage } from "./text/TextStage";
import { TextToolbar } from "./text/TextToolbar";

interface TabProps extends Pick<StageProps, "image" | "blur"> {
  editor: EditorStore;
  exporting: boolean;
}

/**
 * The three functions are made once with the store, so they stay the same from one render to the
 * next, although the object around them is new.
 */
const gestureOf = ({ begin, update, end }: EditorStore) => ({ onBegin: begin, onUpdate: update, onEnd: end });

export function CropTab({ editor, exporting, ...photo }: TabProps) {
  const doc = useStore(editor.state, shownDoc);
  const { aspect, straighten } = doc.crop;
  // Only the two values that the toolbar shows are dependencies, so a drag that changes neither of
  // them reuses the element. The handlers do not close over `doc`: they pass functions that
  // receive the document when they run, so a reused toolbar never works on an old one.
  const toolbar = useMemo(
    () => (
      <CropToolbar
        aspect={aspect}
        straighten={straighten}
        onAspect={(id) => editor.step((present) => applyAspect(present, id))}
        onStraightenBegin={editor.begin}
        onStraighten={(degrees) => editor.update((start) => setStraighten(start, degrees))}
        onStraightenEnd={editor.end}
        onStraightenReset={() => editor.step((present) => setStraighten(present, 0))}
        onRotate={() => editor.step(rotateQuarter)}
        onFlip={() => editor.step(flipCrop)}
        onReset={() => editor.step(resetCrop)}
      />
    ),
    [editor, aspect, straighten],
  );
  return (
    <>
      <CropStage {...photo} {...gestureOf(editor)} doc={doc} disabled={exporting} />
      <ToolPanel dimmed={exporting}>{toolbar}</ToolPanel>
    </>
  );
}

/**
 * The stroke under the finger lives in DrawStage and reaches the store through addStroke only once
 * it is complete, so moving the finger does not render this tab or its toolbar.
 */
export function DrawTab({ editor, exporting, ...photo }: TabProps) {
  const state = useStore(editor.state);
  const { brush, limits } = state;
  return (
    <>
      <DrawStage
        {...photo}
        doc={shownDoc(state)}
        brush={brush}
        limits={limits}
        disabled={exporting}
        onStroke={editor.addStroke}
      />
      <ToolPanel dimmed={exporting}>
        <DrawToolbar brush={brush} onBrush={editor.setBrush} />
      </ToolPanel>
    </>
  );
}

export function TextTab({
  editor,
  exporting,
  onToolbarHeight,
  ...photo
}: TabProps & { onToolbarHeight(height: number): void }) {
  // The stage needs the document, the selection, the draft and the limits, so this tab renders
  // after any change of the store. The toolbar is shielded from that by the memo below.
  const state = useStore(editor.state);
  // The tool is compared field by field. Moving a text leaves its style fields equal, so `tool`
  // keeps its identity and the memoised toolbar stands.
  const tool = useStore(editor.state, useShallow(shownTool));
  const fonts = usePhotoEditFonts(({ status }) => status);
  // Size changes between onSizeBegin and onSizeEnd reach changeTool while slidingId is set, so
  // over a selected text they extend one gesture. Over a draft the same calls only restyle the
  // draft.
  const toolbar = useMemo(
    () => (
      <TextToolbar
        tool={tool}
        fonts={fonts}
        onTool={editor.changeTool}
        onSizeBegin={editor.beginSlide}
        onSize={(size) => editor.changeTool({ size })}
        onSizeEnd={editor.endSlide}
        onColorBegin={editor.beginSlide}
        onColorEnd={editor.endSlide}
      />
    ),
    [editor, tool, fonts],
  );
  // An open draft disables the stage but does not dim the toolbar, so the text can be restyled
  // while it is typed. The selection is passed by way of selectedObject, which turns an id without
  // an object into null.
  return (
    <>
      <TextStage
        {...photo}
        {...gestureOf(editor)}
        doc={shownDoc(state)}
        limits={state.limits}
        selectedId={selectedObject(state)?.id ?? null}
        editingId={state.draft?.id ?? null}
        disabled={exporting || state.draft !== null}
        onTapEmpty={editor.tapEmpty}
        onTapObject={editor.editObject}
        onSelect={editor.select}
        onDelete={editor.deleteObject}
      />
      {/* The typing ends when the field loses the focus. */}
      <KeepsFocus>
        <ToolPanel dimmed={exporting} onHeight={onToolbarHeight}>
          {toolbar}
        </ToolPanel>
      </KeepsFocus>
    </>
  );
}

/**
 * The overlay exists only as long as there is a draft. Each typeText puts a new draft into the
 * store, which comes back here as a prop, and finishEditing sets it to null and so removes the
 * overlay.
 */
export function TextEntry({
  editor,
  ...edges
}: { editor: EditorStore } & Pick<TextEditOverlayProps, "top" | "right" | "bottom">) {
  const draft = useStore(editor.state, (state) => state.draft);
  return (
    draft && (
      <TextEditOverlay {...edges} draft={draft} onChange={editor.typeText} onDone={editor.finishEditing} />
    )
  );
}

/**
 * Serves both layouts: a width of 0 from useToolColumn leaves the panel in the normal flow, and a
 * larger one pins it to the right edge as a column of that width, between the header and the
 * bottom inset.
 */
function ToolPanel({
  dimmed,
  onHeight,
  children,
}: {
  /**
   * Dimming also stops touches. That matters because the store holds back only session changes
   * during an export, while setBrush and the text defaults would still go through.
   */
  dimmed: boolean;
  /**
   * Receives the height of the panel's own frame, not of the content that scrolls inside it, after
   * each layout.
   */
  onHeight?(height: number): void;
  children: ReactNode;
}) {
  const { top, bottom } = useSafeAreaInsets();
  const width = useToolColumn();
  // Taps persist so that a control reacts to the first tap while the keyboard is open. Otherwise
  // that tap would only close the keyboard.
  return (
    <ScrollView
      keyboardShouldPersistTaps="always"
      style={[
        styles.panel,
        width > 0 && [styles.beside, { top: top + HEADER_HEIGHT, bottom, width }],
        dimmed && styles.dimmed,
      ]}
      contentContainerStyle={styles.tools}
      onLayout={({ nativeEvent }) => onHeight?.(nativeEvent.layout.height)}
    >
      {children}
    </ScrollView>
  );
}

/**
 * A ScrollView grows by default, so `panel` turns that off to leave the remaining room to the
 * stage. The content may grow, which spreads the rows over the height of a tall column.
 */
const styles = StyleSheet.create({
  panel: { flexGrow: 0, flexShrink: 0, backgroundColor: EDITOR_COLORS.panel },
  beside: { position: "absolute", right: 0 },
  // With the last row's 48 points, this puts the done button on that row.
  tools: { flexGrow: 1, justifyContent: "space-between", paddingVertical: 8 },
  dimmed: { opacity: DISABLED_OPACITY, pointerEvents: "none" },
});
