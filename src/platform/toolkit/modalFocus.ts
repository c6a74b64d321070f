import { texts } from "../internal/texts";
import { addWindow } from "../internal/windows";

/**
 * Looks after the keyboard for the window that `inside` stands in, and gives the function to call when it closes.
 * A closed window still fades for a while, and react-native-web would keep the focus in it until then.
 */
export function holdModalFocus(inside: Element): () => void {
  const dialog = inside.closest("[aria-modal]");
  const layer = dialog?.parentElement?.parentElement;
  if (!dialog || !layer) return () => {};
  const opener = document.activeElement;

  const removeWindow = addWindow(layer);
  // These two turn the Tab key round. An element that takes the focus cannot have the role "none".
  for (const bracket of layer.querySelectorAll(":scope > [role=none]")) bracket.removeAttribute("role");
  if (!dialog.ariaLabel)
    dialog.ariaLabel = dialog.querySelector("h1, h2, h3, [role=heading]")?.textContent || texts().dialog;

  return () => {
    const hadFocus = layer.contains(document.activeElement);
    removeWindow();
    if (hadFocus && document.hasFocus() && opener instanceof HTMLElement)
      opener.focus({ preventScroll: true });
  };
}
