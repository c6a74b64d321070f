/*
 * Builds the menu of one mood: an entry for each length of time it can be switched on, then
 * clearing if it is the active one, then deletion if the parent allows it. The parent opens and
 * closes the menu through `photo` alone.
 */
import { t } from "../../foundation/i18n/translate";
import { useAppConfigStore } from "../../session/config/appConfigStore";
import { type Choice, ChoiceSheet } from "../../uikit/modals/ChoiceSheet";
import { moodActivateHours } from "../../uikit/moods/kinds";
import { IconClock, IconEyeOff, IconTrash } from "../../uikit/UiKit";
import type { MoodPhoto } from "../../wire/moods";
import { moodLabelOf } from "./MoodSlots";

interface MoodSlotMenuProps {
  /** The menu is shown while there is one. */
  photo: MoodPhoto | null;
  active: boolean;
  onClose(): void;
  onActivate(moodId: string, hours: number): unknown;
  onClear(): unknown;
  onDelete?(moodId: string): unknown;
}

export function MoodSlotMenu({ photo, active, onClose, onActivate, onClear, onDelete }: MoodSlotMenuProps) {
  const maxHours = useAppConfigStore(({ config }) => config.moodMaxHours);

  function itemsFor({ id }: MoodPhoto): Choice[] {
    const items: Choice[] = moodActivateHours(maxHours).map((n) => ({
      key: `${n}`,
      label: t("mood.activateFor", { n }),
      Icon: IconClock,
      // The id is taken from the photo the item was built for, so a press acts on that mood even
      // if `photo` has changed by then.
      onPress: () => onActivate(id, n),
    }));
    if (active) items.push({ key: "clear", label: t("mood.clear"), Icon: IconEyeOff, onPress: onClear });
    // Without a handler there is no entry, which is how a screen leaves deletion out.
    if (onDelete) {
      items.push({
        key: "delete",
        label: t("common.delete"),
        Icon: IconTrash,
        destructive: true,
        onPress: () => onDelete(id),
      });
    }
    return items;
  }

  return (
    <ChoiceSheet
      visible={photo !== null}
      title={photo ? moodLabelOf(photo) : undefined}
      items={photo ? itemsFor(photo) : []}
      onClose={onClose}
    />
  );
}
