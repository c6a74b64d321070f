/*
 * Joins the strip of slots to the menu of the slot chosen in it, with both fed from the moods
 * store.
 */
import { useState } from "react";
import { MoodSlotMenu } from "./MoodSlotMenu";
import { MoodSlots } from "./MoodSlots";
import { activateMood, clearMood } from "./moodActions";
import { useMoodPhotosStore } from "./moodPhotosStore";

interface OwnMoodSlotsProps {
  userId: string;
  uploading: boolean;
  onAdd(): void;
  onDelete?(moodId: string): void;
}

/** The slots and their menu, as the store has them. */
export function OwnMoodSlots({ onDelete, ...slots }: OwnMoodSlotsProps) {
  const { photos, activeMoodId, activeUntil, maxSlots } = useMoodPhotosStore();
  // Only the id is kept and the photo is looked up on each render. If a deletion or a reload drops
  // that mood, the lookup gives null and the menu closes by itself.
  const [menuId, setMenuId] = useState<string>();
  return (
    <>
      <MoodSlots
        {...slots}
        photos={photos}
        activeMoodId={activeMoodId}
        activeUntil={activeUntil}
        maxSlots={maxSlots}
        onMenu={setMenuId}
      />
      <MoodSlotMenu
        photo={photos.find(({ id }) => id === menuId) ?? null}
        active={menuId === activeMoodId}
        onClose={() => setMenuId(undefined)}
        onActivate={activateMood}
        onClear={clearMood}
        onDelete={onDelete}
      />
    </>
  );
}
