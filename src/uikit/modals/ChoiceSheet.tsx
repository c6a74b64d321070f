/*
 * Offers a list of choices in a bottom sheet, with an optional title and a cancel row. The cancel
 * row stands outside the scroll view, so it stays in place however long the list is.
 */
import { t } from "../../foundation/i18n/translate";
import { ScrollView } from "../../foundation/trackedToolkit";
import { IconClose } from "../icons/actions";
import { BottomSheet } from "./BottomSheet";
import { type SheetAction, SheetItem } from "./SheetItem";
import { SheetTitle } from "./SheetTitle";

export interface Choice extends Omit<SheetAction, "disabled"> {
  /**
   * Identifies the row to React, so it must be unique within `items`.
   */
  key: string;
}

interface ChoiceSheetProps {
  visible: boolean;
  title?: string;
  items: readonly Choice[];
  onClose(): unknown;
}

/** The sheet closes itself before the chosen action runs. */
export function ChoiceSheet({ visible, title, items, onClose }: ChoiceSheetProps) {
  return (
    <BottomSheet visible={visible} onClose={onClose} animationType="fade">
      {title ? <SheetTitle text={title} /> : null}
      <ScrollView bounces={false}>
        {items.map(({ key, onPress, ...item }) => (
          <SheetItem
            key={key}
            {...item}
            onPress={() => {
              // Closing comes first, so the sheet has been told to close even if the action
              // throws.
              onClose();
              onPress();
            }}
          />
        ))}
      </ScrollView>
      <SheetItem label={t("common.cancel")} Icon={IconClose} onPress={onClose} />
    </BottomSheet>
  );
}
