import { useCallback, useEffect, useState } from "react";
import { BackHandler } from "../../foundation/trackedToolkit";
import { useFocusEffect } from "../../platform/navigation";
import type { KeyboardState } from "../frame/useKeyboardHeight";
import { rememberKeyboardHeight } from "./panelHeight";

/** Whether the panel is open. It gives way to the keyboard, and the back button closes it before anything else. */
export function useExpressionPanel(keyboard: KeyboardState) {
  const [isOpen, setOpen] = useState(false);

  useEffect(() => rememberKeyboardHeight(keyboard.height), [keyboard.height]);

  useEffect(() => {
    if (keyboard.open) setOpen(false);
  }, [keyboard.open]);

  useFocusEffect(
    useCallback(() => {
      if (!isOpen) return;
      const back = BackHandler.addEventListener("hardwareBackPress", () => {
        setOpen(false);
        return true;
      });
      return () => back.remove();
    }, [isOpen]),
  );

  return { isOpen, setOpen };
}
