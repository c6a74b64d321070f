import { useEffect, useState } from "react";
import { onCardChanged } from "../../chatdata/directory/cardChanges";
import { selectDirectoryEntry } from "../../chatdata/directory/directoryEntry";
import type { MoodRef } from "../../chatdata/directory/mood";
import { useUserDirectoryStore } from "../../chatdata/directory/userDirectoryStore";
import { usersApi } from "../../chatdata/directory/usersApi";
import { untilDone } from "../../foundation/async/retries";
import type { UserCard } from "../../wire/records";

export interface Profile {
  userId: string;
  name: string;
  userName?: string;
  avatarId: string | null;
  about?: string;
  isDeleted: boolean;
  mood?: MoodRef | null;
}

/**
 * The directory's entry at once, then the server's card and each change of it. The result is undefined while there
 * is neither, and one may still come.
 */
export function useProfile(userId: string): Profile | undefined {
  const entry = useUserDirectoryStore(({ byId }) => selectDirectoryEntry(byId, userId));
  const [answer, setAnswer] = useState<{ userId: string; card?: UserCard }>();

  useEffect(() => {
    let isWanted = true;
    const stopAsking = untilDone(async () => {
      const [card] = await usersApi.getUsers([userId]);
      if (!isWanted) return;
      useUserDirectoryStore.getState().rememberUsers([card]);
      setAnswer({ userId, card });
    }, "[userCard] не удалось загрузить карточку");
    const stopFollowing = onCardChanged((card) => {
      if (card.id !== userId) return;
      // An answer that is still on its way may be older than this.
      isWanted = false;
      setAnswer({ userId, card });
    });
    return () => {
      isWanted = false;
      stopAsking();
      stopFollowing();
    };
  }, [userId]);

  const isAnswered = answer?.userId === userId;
  if (!isAnswered && !entry) return undefined;
  const card = isAnswered ? answer.card : undefined;
  const known = card ?? entry;
  return {
    userId,
    name: known?.displayName ?? "",
    userName: known?.userName,
    avatarId: known?.avatarId ?? null,
    about: card?.about,
    isDeleted: known?.isDeleted ?? false,
    mood: entry?.mood,
  };
}
