/*
 * Shows an error text as an alert, or nothing without one.
 */
import { Note } from "../uikit/forms/Note";

export function ErrorNote({ text }: { text: string | null | undefined }) {
  if (!text) return null;
  return (
    <Note tone="danger" accessibilityRole="alert">
      {text}
    </Note>
  );
}
