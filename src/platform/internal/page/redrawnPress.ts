import { CONTROL } from "./doublePress";

/**
 * A browser makes no click when what the mouse went down on is gone before it is released: a sticker may have come in
 * the place of its emoji, or a photo in that of a contact's initials. The control around it was pressed all the same.
 */
export function keepPressesOnRedrawnControls(): void {
  let pressed: Element | undefined;
  let control: Element | null | undefined;

  window.addEventListener(
    "mousedown",
    ({ target }) => {
      pressed = target instanceof Element ? target : undefined;
      control = pressed?.closest(CONTROL);
    },
    { capture: true },
  );
  window.addEventListener("mouseup", (event) => {
    const { target, button } = event;
    if (button !== 0 || !control || pressed?.isConnected || !(target instanceof Element)) return;
    if (target.closest(CONTROL) === control) target.dispatchEvent(new MouseEvent("click", event));
  });
}
