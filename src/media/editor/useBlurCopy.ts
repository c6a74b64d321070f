import { useMemo, useState } from "react";
import type { Picture, Surface } from "../../platform/canvas";
import { useStore } from "../../platform/store";
import { type EditorStore, shownDoc } from "./editorStore";
import { makeBlurCopy } from "./ink/blurCopy";
import { hasBlurStrokes } from "./ink/inkLayers";
import { useReleased } from "./stage/useReleased";

/** Made once, when the brush or the document first needs it, and kept for as long as the photo is shown. */
export function useBlurCopy(image: Picture, editor: EditorStore): Surface | null {
  const isNeeded = useStore(
    editor.state,
    (state) => state.brush.tool === "blur" || hasBlurStrokes(shownDoc(state).layers),
  );
  const [wasNeeded, setWasNeeded] = useState(isNeeded);
  if (isNeeded && !wasNeeded) setWasNeeded(true);

  return useReleased(useMemo(() => (wasNeeded ? blurCopyOrNone(image) : null), [wasNeeded, image]));
}

function blurCopyOrNone(image: Picture): Surface | null {
  try {
    return makeBlurCopy(image);
  } catch (error) {
    console.warn("[photoEdit] размытая копия не создалась", error);
    return null;
  }
}
