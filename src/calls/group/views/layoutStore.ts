import { bestEffort } from "../../../foundation/async/bestEffort";
import { getItem, setItem } from "../../../platform/keyValueStore";
import { create } from "../../../platform/store";

/** In the order of switching. */
export const GROUP_CALL_LAYOUTS = ["grid", "stage", "list"] as const;
export type GroupCallLayout = (typeof GROUP_CALL_LAYOUTS)[number];

const LAYOUT_KEY = "groupCallLayout";

export function parseGroupCallLayout(value: unknown): GroupCallLayout {
  return GROUP_CALL_LAYOUTS.find((layout) => layout === value) ?? "grid";
}

export function nextGroupCallLayout(layout: GroupCallLayout): GroupCallLayout {
  return GROUP_CALL_LAYOUTS[GROUP_CALL_LAYOUTS.indexOf(layout) + 1] ?? "grid";
}

interface LayoutState {
  layout: GroupCallLayout;
  hydrated: boolean;
  /** Never rejects. */
  hydrate(): Promise<void>;
  setLayout(layout: GroupCallLayout): void;
}

/** The device remembers the layout, whoever is signed in. */
export const useGroupCallLayoutStore = create<LayoutState>()((set, get) => ({
  layout: "grid",
  hydrated: false,

  async hydrate() {
    if (get().hydrated) return;
    const stored = await getItem(LAYOUT_KEY).catch((error) =>
      console.warn("[groupCall] вид не прочитался:", error),
    );
    // A choice made during the read wins.
    if (!get().hydrated) set({ layout: parseGroupCallLayout(stored), hydrated: true });
  },

  setLayout(layout) {
    set({ layout, hydrated: true });
    bestEffort(setItem(LAYOUT_KEY, layout), "[groupCall] вид не записался:");
  },
}));
