import { quietly } from "../../foundation/async/quietly";
import { keepValue } from "../../foundation/keepValue";
import { deviceItem } from "../../foundation/places";
import { create } from "../../platform/store";
import { type EmojiGroup, renderableGroups } from "./emojiCatalogue";
import { type EmojiPrefs, parseRecent, parseTones, pushRecent } from "./emojiPrefs";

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
export const useEmojiStore = create<EmojiState>()((set) => {
  const keptRecent = keepValue(deviceItem(EMOJI_RECENT_KEY), parseRecent, (recent) => set({ recent }));
  const keptTones = keepValue(deviceItem(EMOJI_TONES_KEY), parseTones, (tones) => set({ tones }));
  let loaded: Promise<void> | undefined;

  return {
    groups: null,
    recent: [],
    tones: {},

    load() {
      loaded ??= Promise.all([
        renderableGroups(),
        quietly(keptRecent.read()),
        quietly(keptTones.read()),
      ]).then(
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
      void keptRecent.change((recent) => pushRecent(recent, emoji));
      if (base) void keptTones.change((tones) => ({ ...tones, [base]: emoji }));
    },
  };
});
