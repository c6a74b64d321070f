/*
 * Shows the user's moods in a bottom sheet, with an entry to clear the active one. It passes no
 * delete handler to the slots, so their menu has no such entry.
 */
import { useEffect } from "react";
import { t } from "../../foundation/i18n/translate";
import { useAuthStore } from "../../session/account/authStore";
import { BottomSheet } from "../../uikit/modals/BottomSheet";
import { SheetItem } from "../../uikit/modals/SheetItem";
import { SheetTitle } from "../../uikit/modals/SheetTitle";
import { IconClose } from "../../uikit/UiKit";
import { clearMood, loadMoods } from "./moodActions";
import { useMoodPhotosStore } from "./moodPhotosStore";
import { OwnMoodSlots } from "./OwnMoodSlots";

interface MoodSwitchSheetProps {
  visible: boolean;
  onClose(): void;
  onAdd(): void;
}

/** Switches moods without leaving the screen. Adding and deleting them is left to the profile. */
export function MoodSwitchSheet({ visible, onClose, onAdd }: MoodSwitchSheetProps) {
  const userId = useAuthStore(({ user }) => user?.id);
  // Reduced to a boolean, so a switch from one active mood to another does not redraw the sheet
  // through this selector.
  const hasActiveMood = useMoodPhotosStore(({ activeMoodId }) => activeMoodId !== null);
  useEffect(() => {
    // Loads again at each opening, as the sheet may stay mounted while hidden.
    if (visible) loadMoods();
  }, [visible]);
  // Has to come after the hooks, which must run in the same order on each render.
  if (!userId) return null;

  function add(): void {
    // The sheet is told to close before the parent goes on to adding.
    onClose();
    onAdd();
  }

  return (
    <BottomSheet visible={visible} onClose={onClose} animationType="fade">
      <SheetTitle text={t("mood.title")} />
      <OwnMoodSlots userId={userId} uploading={false} onAdd={add} />
      {hasActiveMood && <SheetItem label={t("mood.clear")} Icon={IconClose} onPress={clearMood} />}
    </BottomSheet>
  );
}
