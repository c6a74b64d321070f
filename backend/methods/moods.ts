/*
 * Answers the calls about an account's mood photos. Reading and opening upload slots pass the
 * helper's result straight on. Saving, setting and deleting change the account first and then
 * answer through one shared function with the mood set as it stands afterwards.
 */
import { MOOD_KIND_CODES, type MoodMethods } from "../../src/wire/moods";
import type { Caller } from "../backend";
import { id, nothing, nullable, object, oneOf, optional, positive } from "../core/checks";
import { refuse } from "../core/refusal";
import { activateMood, clearMood, deleteMood, moodSetOf, openMoodSlots, saveMood } from "../moods/moods";
import { withPts } from "../updates/log";
import type { Service } from "./method";

/**
 * Call this after the change, because it reads the set at that moment.
 */
const changedSet = (caller: Caller) => ({ ...moodSetOf(caller.account), ...withPts(caller) });

export const moodMethods: Service<keyof MoodMethods> = {
  "account.getMoodPhotos": { verb: "GET", input: nothing, run: ({ account }) => moodSetOf(account) },
  "account.uploadMoodPhoto": {
    verb: "POST",
    input: object({ sizeFull: positive, sizeSmall: positive, sizeVideo: optional(positive) }),
    run: ({ backend, origin, account }, sizes) => openMoodSlots(backend, origin, account, sizes),
  },
  "account.saveMoodPhoto": {
    verb: "POST",
    input: object({ moodId: id, kind: oneOf<string>(...MOOD_KIND_CODES) }),
    run(caller, { moodId, kind }) {
      saveMood(caller.backend, caller.account, moodId, kind);
      return changedSet(caller);
    },
  },
  "account.setMood": {
    verb: "POST",
    input: object({ moodId: nullable(id), hours: optional(positive) }),
    run(caller, { moodId, hours }) {
      // A null moodId clears the mood and ignores hours. With an id, hours is needed although the
      // input check lets it be absent: an id without hours ends in the refusal, before
      // activateMood is entered.
      if (moodId === null) clearMood(caller.backend, caller.account);
      else activateMood(caller, moodId, hours ?? refuse("INPUT_INVALID"));
      return changedSet(caller);
    },
  },
  "account.deleteMoodPhoto": {
    verb: "POST",
    input: object({ moodId: id }),
    async run(caller, { moodId }) {
      // Awaited so that the answer shows the set after the deletion, and a failure takes the place
      // of the answer.
      await deleteMood(caller.backend, caller.account, moodId);
      return changedSet(caller);
    },
  },
};
