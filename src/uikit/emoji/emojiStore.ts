import { quietly } from "../../foundation/async/quietly";
import { getItem, setItem } from "../../platform/keyValueStore";
import { create } from "../../platform/store";
import { type EmojiGroup, renderableGroups } from "./emojiCatalogue";
import { type EmojiPrefs, mergeLoadedPrefs, pickEmoji } from "./emojiPrefs";

export const EMOJI_RECENT_KEY = "emoji.recent.v1";
export const EMOJI_TONES_KEY = "emoji.tones.v1";

interface EmojiState extends EmojiPrefs {
  /** Null until they are loaded. */
  groups: EmojiGroup[] | null;
  load(): Promise<void>;
  /** `base` is given when the pick is a choice of skin tone for that glyph. */
  pick(emoji: string, base?: string): void;
}

/** The prefs belong to the device, so signing out leaves them. */
export const useEmojiStore = create<EmojiState>()((set, get) => {
  let prefsRead: Promise<void> | undefined;
  let loaded: Promise<void> | undefined;

  function readPrefs(): Promise<void> {
    prefsRead ??= Promise.all([quietly(getItem(EMOJI_RECENT_KEY)), quietly(getItem(EMOJI_TONES_KEY))]).then(
      ([recent, tones]) => set(mergeLoadedPrefs(get(), { recent, tones })),
    );
    return prefsRead;
  }

  /** Waits for the read, or an early pick would be written over the stored list. */
  async function writePrefs(withTones: boolean): Promise<void> {
    await readPrefs();
    void quietly(setItem(EMOJI_RECENT_KEY, JSON.stringify(get().recent)));
    if (withTones) void quietly(setItem(EMOJI_TONES_KEY, JSON.stringify(get().tones)));
  }

  return {
    groups: null,
    recent: [],
    tones: {},

    load() {
      loaded ??= Promise.all([renderableGroups(), readPrefs()]).then(
        ([groups]) => set({ groups }),
        (error: unknown) => {
          // The data comes over the network; the next opening of the panel tries again.
          loaded = undefined;
          console.warn("[emoji] the catalogue was not loaded", error);
        },
      );
      return loaded;
    },

    pick(emoji, base) {
      const { prefs, tonesChanged } = pickEmoji(get(), emoji, base);
      set(prefs);
      void writePrefs(tonesChanged);
    },
  };
});
