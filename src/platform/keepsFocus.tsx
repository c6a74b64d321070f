import type { MouseEvent, ReactNode } from "react";

/** A press on these children leaves the focus in the text field that has it, as on a phone. */
export function KeepsFocus({ children }: { children?: ReactNode }) {
  return (
    <div role="none" style={{ display: "contents" }} onMouseDown={keepFocus}>
      {children}
    </div>
  );
}

function keepFocus(event: MouseEvent): void {
  // A press in a field has to place the caret.
  if (!(event.target instanceof Element && event.target.matches("input, textarea"))) event.preventDefault();
}
