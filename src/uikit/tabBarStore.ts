import { create } from "../platform/store";

interface TabBarState {
  /**
   * Each screen that hides the tab bar adds a reason of its own, so that no screen can show it against
   * another's wish.
   */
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
