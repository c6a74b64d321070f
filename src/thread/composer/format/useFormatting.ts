/*
 * Offers formatting while text is selected and no recording runs, and turns a pick into new draft
 * text. Picks from the composer's menu and from Android's selection menu both end in `apply`.
 */
import { type RefObject, useEffect, useEffectEvent, useState } from "react";
import { DeviceEventEmitter } from "../../../foundation/trackedToolkit";
import { os } from "../../../platform/device";
import type { StyledTextInputHandle } from "../../../platform/styledTextInput";
import { TextFormatMenu } from "../../../platform/textFormatMenu";
import type { Draft } from "../draft/useDraft";
import { applyFormat, FORMAT_ACTIONS, type FormatAction, formatLabel } from "./formatActions";

/** The formatting commands, in the composer's own menu and in Android's menu of a selection. */
export function useFormatting(
  draft: Draft,
  input: RefObject<StyledTextInputHandle | null>,
  recording: boolean,
) {
  const isOffered = draft.selection.start !== draft.selection.end && !recording;
  const [isMenuOpen, setMenuOpen] = useState(false);
  // Set during render, so the menu is closed before anything is shown, and it stays closed when
  // text is selected again.
  if (isMenuOpen && !isOffered) setMenuOpen(false);

  function apply(action: FormatAction): void {
    // Read from `latest()` because the draft may have changed since the last render.
    const { text, selection } = draft.latest();
    draft.setText(applyFormat(action, text, selection));
    setMenuOpen(false);
  }

  // An effect event sees the current draft, so the listener need not be attached again at each
  // keystroke. Ids that match no action are ignored.
  const onSystemPick = useEffectEvent((event: { id?: string }) => {
    const action = FORMAT_ACTIONS.find(({ id }) => id === event.id);
    if (action) apply(action);
  });

  // The recording bar takes the input's place, and the input that comes back is a new one.
  useEffect(() => {
    const viewTag = input.current?.viewTag();
    if (os !== "android" || recording || viewTag === undefined) return;
    const items = FORMAT_ACTIONS.map((action) => ({ id: action.id, label: formatLabel(action) }));
    TextFormatMenu.get()?.attach(viewTag, items);
    const picks = DeviceEventEmitter.addListener("textFormatAction", (event) => onSystemPick(event));
    // Detaches by the tag captured above, since the ref may hold another input by the time this
    // runs.
    return () => {
      picks.remove();
      TextFormatMenu.get()?.detach?.(viewTag);
    };
  }, [input, recording]);

  return { isOffered, isMenuOpen, toggleMenu: () => setMenuOpen(!isMenuOpen), apply };
}
