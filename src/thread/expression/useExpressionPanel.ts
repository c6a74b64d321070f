import { useEffect, useState } from "react";
import { useBackKey } from "../../uikit/frames/useBackKey";
import type { KeyboardState } from "../frame/useKeyboardHeight";
import { rememberKeyboardHeight } from "./panelHeight";

/** Whether the panel is open. It gives way to the keyboard, and the back button closes it before anything else. */
export function useExpressionPanel(keyboard: KeyboardState) {
  const [isOpen, setOpen] = useState(false);

  useEffect(() => rememberKeyboardHeight(keyboard.height), [keyboard.height]);

  useEffect(() => {
    if (keyboard.open) setOpen(false);
  }, [keyboard.open]);

  useBackKey(isOpen, () => setOpen(false));

  return { isOpen, setOpen };
}
