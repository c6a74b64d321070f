/*
 * Holds the chosen group call layout and keeps it as a setting, with the kept value checked on the
 * way in.
 */
import { keepSetting } from "../../../foundation/settings";
import { create } from "../../../platform/store";

/** In the order of switching. */
export const GROUP_CALL_LAYOUTS = ["grid", "stage", "list"] as const;
export type GroupCallLayout = (typeof GROUP_CALL_LAYOUTS)[number];

/**
 * Any value that is not a known layout becomes "grid".
 */
function parseGroupCallLayout(value: unknown): GroupCallLayout {
  return GROUP_CALL_LAYOUTS.find((layout) => layout === value) ?? "grid";
}

/**
 * After "list", index 3 is undefined, which wraps round to "grid".
 */
export function nextGroupCallLayout(layout: GroupCallLayout): GroupCallLayout {
  return GROUP_CALL_LAYOUTS[GROUP_CALL_LAYOUTS.indexOf(layout) + 1] ?? "grid";
}

interface LayoutState {
  layout: GroupCallLayout;
  setLayout(layout: GroupCallLayout): void;
}

/** The device remembers the layout, whoever is signed in. */
export const useGroupCallLayoutStore = create<LayoutState>()((set) => {
  const kept = keepSetting("groupCallLayout", parseGroupCallLayout, (layout) => set({ layout }));
  return {
    layout: kept.known,
    // The store is not set here, but in the callback given to keepSetting.
    setLayout: (layout) => void kept.change(() => layout),
  };
});
