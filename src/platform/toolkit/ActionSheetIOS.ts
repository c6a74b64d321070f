/*
 * Shows an action sheet as a dialog of form "sheet" and answers with the index of the chosen
 * option.
 */
import { showDialog } from "../internal/overlay/show";

interface ActionSheet {
  title?: string;
  message?: string;
  options: string[];
  cancelButtonIndex?: number;
  destructiveButtonIndex?: number | number[];
}

export const ActionSheetIOS = {
  showActionSheetWithOptions(sheet: ActionSheet, onChoice: (index: number) => void): void {
    const { title = "", message, options, cancelButtonIndex, destructiveButtonIndex } = sheet;
    const styleOf = (index: number) => {
      if (index === cancelButtonIndex) return "cancel";
      // `flat` accepts one index or a list. An absent one becomes `[undefined]`, which matches no
      // option. An index that is also the cancel button has already been styled "cancel".
      return [destructiveButtonIndex].flat().includes(index) ? "destructive" : "default";
    };
    showDialog({
      form: "sheet",
      title,
      message,
      buttons: options.map((text, index) => ({
        text,
        style: styleOf(index),
        onPress: () => onChoice(index),
      })),
      onDismiss: cancelButtonIndex === undefined ? undefined : () => onChoice(cancelButtonIndex),
    });
  },
};
