import { type FormEvent, type MouseEvent, useId, useLayoutEffect, useRef, useState } from "react";
import { type Dialog, dismissDialog, pressDialogButton } from "./state";

/** More letters than this do not fit side by side on a narrow phone. */
const MAX_ROW_LETTERS = 22;

/** The browser's modal <dialog> lies above every z-index, holds the focus and hands it back. */
export function DialogView({ dialog }: { dialog: Dialog }) {
  const { form, title, message, quote, fieldLabel, buttons } = dialog;
  const id = useId();
  const frame = useRef<HTMLDialogElement>(null);
  const [typed, setTyped] = useState("");
  const entered = typed.trim();
  const submitButton = fieldLabel === undefined ? undefined : buttons.at(-1);
  const fitsRow = buttons.length <= 2 && buttons.map(({ text }) => text).join("").length <= MAX_ROW_LETTERS;

  useLayoutEffect(() => {
    const element = frame.current;
    element?.showModal();
    // Not on the first button: the Enter of somebody who is still typing would press it.
    (element?.querySelector("input") ?? element)?.focus();
    return () => element?.close();
  }, []);

  function onSubmit(event: FormEvent) {
    event.preventDefault();
    if (submitButton) pressDialogButton(dialog, submitButton, entered);
  }

  // A selection dragged out of the card ends in a click on the frame too.
  const pressedOutside = useRef(false);
  function onClick(event: MouseEvent) {
    if (pressedOutside.current && event.target === frame.current) dismissDialog(dialog);
  }

  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: Escape arrives as a press of the back button.
    <dialog
      ref={frame}
      className={`layer-frame layer-${form}`}
      role={form === "alert" && !submitButton ? "alertdialog" : undefined}
      aria-labelledby={`${id}-${title ? "title" : "message"}`}
      aria-describedby={title && message ? `${id}-message` : undefined}
      tabIndex={-1}
      onPointerDown={(event) => {
        pressedOutside.current = event.target === frame.current;
      }}
      onClick={onClick}
      // A phone's back gesture asks the dialog itself to close, and may insist.
      onCancel={(event) => {
        event.preventDefault();
        dismissDialog(dialog);
      }}
      onClose={() => frame.current?.showModal()}
    >
      <form className="layer-card" onSubmit={onSubmit}>
        <div className="layer-content">
          {title && <h2 id={`${id}-title`}>{title}</h2>}
          {message && <p id={`${id}-message`}>{message}</p>}
          {quote && <blockquote>{quote}</blockquote>}
          {fieldLabel !== undefined && (
            <input
              aria-label={fieldLabel}
              placeholder={fieldLabel}
              autoCapitalize="none"
              autoComplete="off"
              spellCheck={false}
              value={typed}
              onChange={(event) => setTyped(event.target.value)}
            />
          )}
        </div>
        <div className="layer-buttons" data-stacked={form === "sheet" || !fitsRow}>
          {buttons.map((button, index) =>
            button === submitButton ? (
              <button key={index} type="submit" disabled={!entered}>
                {button.text}
              </button>
            ) : (
              <button
                key={index}
                type="button"
                data-style={button.style}
                onClick={() => pressDialogButton(dialog, button)}
              >
                {button.text}
              </button>
            ),
          )}
        </div>
      </form>
    </dialog>
  );
}
