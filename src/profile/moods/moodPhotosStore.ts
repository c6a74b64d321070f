// This folder holds the user's own moods: short photos and silent clips, one of which may be shown on the avatar.

import { sameMoodRef } from "../../chatdata/directory/mood";
import { bestEffort } from "../../foundation/async/bestEffort";
import { createSerialQueue } from "../../platform/serialQueue";
import { createAccountStore } from "../../session/account/accountStore";
import { useAuthStore } from "../../session/account/authStore";
import type { AuthUser } from "../../session/account/authUser";
import { currentStay, perStay } from "../../session/account/stay";
import { serverClock } from "../../session/serverClock";
import type { MoodPhotoSet } from "../../wire/moods";
import { moodPhotoApi } from "./moodPhotoApi";

type Activation = Pick<MoodPhotoSet, "activeMoodId" | "activeUntil">;

interface MoodPhotosState extends Omit<MoodPhotoSet, "pts"> {
  loaded: boolean;
  refresh(): Promise<void>;
  apply(moods: MoodPhotoSet): void;
  /** This and `clear` show at once, and are taken back if the server refuses. */
  activate(moodId: string, hours: number): Promise<void>;
  clear(): Promise<void>;
  remove(moodId: string): Promise<void>;
}

const HOUR_MS = 3_600_000;
const INACTIVE: Activation = { activeMoodId: null, activeUntil: null };

export const useMoodPhotosStore = createAccountStore<MoodPhotosState>((set, get) => {
  const inTurn = createSerialQueue();
  /** A failed change falls back to what the server has last `confirmed`. */
  const changesOfStay = perStay(() => ({ newest: 0, pending: 0, confirmed: INACTIVE }));
  // Set by the first apply, so that the store subscribes to the own card once and not with each
  // answer.
  let followsOwnCard = false;

  async function applyAnswer(request: () => Promise<MoodPhotoSet>): Promise<void> {
    get().apply(await request());
  }

  // Shows the wanted mood at once, then sends the request when its turn in the queue comes. The
  // number tells whether a later change has been made meanwhile, since only the newest one may
  // alter what is shown when it settles.
  function change(wanted: Activation, request: () => Promise<MoodPhotoSet>): Promise<void> {
    const stay = currentStay();
    // Taken before the wait, so that the change ends its count in the same object in which it
    // began.
    const changes = changesOfStay();
    const number = ++changes.newest;
    changes.pending++;
    set(wanted);

    return inTurn(async () => {
      try {
        const answer = await stay.within(request);
        // Say c is active and the user picks a, then b. If a is accepted while b waits, b stays on
        // show and a becomes the fallback; if b is then refused, the store goes to a, not c.
        if (number === changes.newest) get().apply(answer);
        else changes.confirmed = { activeMoodId: answer.activeMoodId, activeUntil: answer.activeUntil };
      } catch (error) {
        if (!stay.isOver && number === changes.newest) set(changes.confirmed);
        console.warn("[mood] смена не удалась:", error);
        throw error;
      } finally {
        // Comes after apply, so the card that apply writes still finds a change pending and is
        // ignored by the sync.
        changes.pending--;
      }
    });
  }

  /** The mood also changes on other devices and by the server's timer, and the own card is the first to tell. */
  function syncFromOwnCard({ user }: { user: AuthUser | null }, previous: { user: AuthUser | null }): void {
    // A sign-in, a sign-out or a change of user is no news about the mood.
    if (!user || user.id !== previous.user?.id || sameMoodRef(user.mood, previous.user.mood)) return;
    const { loaded, photos, activeMoodId, activeUntil, refresh } = get();
    const changes = changesOfStay();
    // While a change is pending, the card must not overwrite the mood shown ahead of the answer.
    if (!loaded || changes.pending > 0) return;

    const { mood } = user;
    const confirmed = mood ? { activeMoodId: mood.id, activeUntil: mood.until } : INACTIVE;
    changes.confirmed = confirmed;
    if (activeMoodId !== confirmed.activeMoodId || activeUntil !== confirmed.activeUntil) set(confirmed);
    // The card names a mood that the list lacks, so the list itself is out of date.
    if (mood && !photos.some(({ id }) => id === mood.id))
      bestEffort(refresh(), "[mood] не удалось перечитать набор:");
  }

  return {
    ...INACTIVE,
    photos: [],
    maxSlots: 0,
    loaded: false,

    refresh: () => applyAnswer(moodPhotoApi.list),
    // Not shown ahead of the answer, so a refused removal has nothing to take back.
    remove: (moodId) => applyAnswer(() => moodPhotoApi.remove(moodId)),

    apply(moods) {
      if (!followsOwnCard) useAuthStore.subscribe(syncFromOwnCard);
      followsOwnCard = true;
      const { photos, activeMoodId, activeUntil, maxSlots } = moods;
      changesOfStay().confirmed = { activeMoodId, activeUntil };
      // Set before the card is written, so that the sync which the write sets off finds the new
      // values already in place.
      set({ activeMoodId, activeUntil, photos, maxSlots, loaded: true });
      writeIntoOwnCard(moods);
    },

    activate(moodId, hours) {
      // An estimate that holds until the answer brings the server's own end; 4 hours add
      // 14,400,000 ms.
      const activeUntil = new Date(serverClock.now() + hours * HOUR_MS).toISOString();
      return change({ activeMoodId: moodId, activeUntil }, () => moodPhotoApi.setMood(moodId, hours));
    },

    clear: () => change(INACTIVE, () => moodPhotoApi.setMood(null)),
  };
});

function writeIntoOwnCard({ photos, activeMoodId, activeUntil: until }: MoodPhotoSet): void {
  const { user, applyUserCard } = useAuthStore.getState();
  if (!user) return;
  const photo = photos.find(({ id }) => id === activeMoodId);
  // A mood without a photo in the set or without an end is written as none.
  const mood =
    photo && until ? { id: photo.id, hasVideo: photo.hasVideo, kind: photo.kind ?? null, until } : null;
  const { id, displayName, userName, avatarId } = user;
  applyUserCard({
    type: "user",
    id,
    displayName,
    userName,
    avatarId,
    isContact: false,
    isDeleted: false,
    mood,
  });
}
