/*
 * Decides which mood an avatar shows, from the feature switch, the minute clock and a picture
 * reported as missing. The clock is enabled only while there is a candidate to time.
 */
import { useEffect, useState } from "react";
import { isMoodVisible, type MoodRef } from "../../chatdata/directory/mood";
import { useAppConfigStore } from "../../session/config/appConfigStore";
import { whenPictureComes } from "../avatars/avatarFiles";
import { useMoodClock } from "./useMoodClock";

/** The mood while it lasts, unless moods are switched off or its picture cannot be had. */
export function useShownMood(userId: string | null | undefined, candidate: MoodRef | null | undefined) {
  const mood = useAppConfigStore(({ config }) => config.features.moodPhotos) ? candidate : null;
  const time = useMoodClock(!!mood);
  // Hiding goes by id, so a mood with another id shows at once. The hidden one returns when its
  // small picture comes.
  const [hiddenId, setHiddenId] = useState<string>();
  useEffect(() => {
    if (userId && hiddenId) return whenPictureComes(userId, hiddenId, "small", () => setHiddenId(undefined));
  }, [userId, hiddenId]);
  return {
    mood: isMoodVisible(mood, time) && mood?.id !== hiddenId ? mood : null,
    hideMood: () => setHiddenId(mood?.id),
  };
}
