import { showDialog } from "../overlay/show";
import { texts } from "../texts";

interface Wanted {
  accept: string;
  multiple: boolean;
}

/** The list is empty when the user closes the picker. */
export function chooseFiles(wanted: Wanted): Promise<File[]> {
  if (navigator.userActivation.isActive) return openInput(wanted);
  // A browser opens its picker only right after a press, so the user is asked for another.
  const words = texts();
  return new Promise((resolve) => {
    const cancel = () => resolve([]);
    showDialog({
      form: "sheet",
      title: words.pickTitle,
      buttons: [
        { text: words.pickChoose, onPress: () => resolve(openInput(wanted)) },
        { text: words.cancel, style: "cancel", onPress: cancel },
      ],
      onDismiss: cancel,
    });
  });
}

function openInput(wanted: Wanted): Promise<File[]> {
  const input = Object.assign(document.createElement("input"), { type: "file", hidden: true, ...wanted });
  // An input outside the page may be collected while its picker is open.
  document.body.append(input);
  return new Promise<File[]>((resolve) => {
    input.onchange = () => resolve([...(input.files ?? [])]);
    input.oncancel = () => resolve([]);
    input.click();
  }).finally(() => input.remove());
}
