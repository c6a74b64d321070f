import { create } from "../platform/store";

interface TabBarState {
  /** Each screen that needs the whole height holds a reason of its own, so none can undo another's. */
  hiddenBy: readonly string[];
  setHidden(reason: string, hidden: boolean): void;
}

export const useTabBarStore = create<TabBarState>()((set, get) => ({
  hiddenBy: [],
  setHidden(reason, hidden) {
    const { hiddenBy } = get();
    if (hiddenBy.includes(reason) === hidden) return;
    set({ hiddenBy: hidden ? [...hiddenBy, reason] : hiddenBy.filter((held) => held !== reason) });
  },
}));

export function selectTabBarHidden(state: TabBarState): boolean {
  return state.hiddenBy.length > 0;
}
