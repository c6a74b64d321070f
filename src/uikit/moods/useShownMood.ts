import { useState } from "react";
import { isMoodVisible, type MoodRef } from "../../chatdata/directory/mood";
import { useAppConfigStore } from "../../session/config/appConfigStore";
import { useMoodClock } from "./useMoodClock";

/** The mood while it lasts, unless moods are switched off or its picture has turned out to be missing. */
export function useShownMood(candidate: MoodRef | null | undefined) {
  const mood = useAppConfigStore(({ config }) => config.features.moodPhotos) ? candidate : null;
  const time = useMoodClock(!!mood);
  const [hiddenId, setHiddenId] = useState<string>();
  return {
    mood: isMoodVisible(mood, time) && mood?.id !== hiddenId ? mood : null,
    hideMood: () => setHiddenId(mood?.id),
  };
}
