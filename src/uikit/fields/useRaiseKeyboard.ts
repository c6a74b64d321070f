import { type RefObject, useCallback, useEffect } from "react";
import { TextInput } from "../../foundation/trackedToolkit";
import { setTimer } from "../../platform/clock";
import type { TextFieldRef } from "./TextField";

/** A field that is focused while its screen still slides in may get no keyboard, so it asks again. */
const SECOND_TRY_MS = 400;

/** Gives the function that focuses the input and brings back a keyboard that the user has dismissed. */
export function useRaiseKeyboard(
  input: RefObject<TextFieldRef | null>,
  { autoFocus, disabled = false }: { autoFocus: boolean; disabled?: boolean },
): () => void {
  const raise = useCallback(() => {
    if (disabled) return;
    // Focusing what already has the focus does not open the keyboard.
    if (input.current?.isFocused()) input.current.blur();
    input.current?.focus();
  }, [input, disabled]);

  useEffect(() => {
    if (!autoFocus || disabled) return;
    input.current?.focus();
    return setTimer(() => {
      // A pasted code may have opened the next page by now, whose own field must keep the focus.
      if (input.current?.isFocused() || !TextInput.State.currentlyFocusedField()) raise();
    }, SECOND_TRY_MS);
  }, [input, autoFocus, disabled, raise]);

  return raise;
}
