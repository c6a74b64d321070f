import { useState } from "react";

/** What is typed into a dialog. It is forgotten when the dialog hides, and at each new error if that is given. */
export function useTypedEntry(visible: boolean, error: string | null = null) {
  const [text, setText] = useState("");
  const [seen, setSeen] = useState({ visible, error, refusals: 0 });

  if (seen.visible !== visible || seen.error !== error) {
    const isRefused = error !== seen.error && Boolean(error);
    setSeen({ visible, error, refusals: seen.refusals + (isRefused ? 1 : 0) });
    if (!visible || isRefused) setText("");
  }
  return { text, setText, refusals: seen.refusals };
}
