import { useWindowDimensions } from "../../foundation/trackedToolkit";

/** On a tablet, pages and sheets are no wider than can be read well. Threads, maps and calls fill the window. */
const PAGE_MAX_WIDTH = 640;

export const PAGE_COLUMN = { width: "100%", maxWidth: PAGE_MAX_WIDTH, alignSelf: "center" } as const;

export function usePageColumn(): { width: number; margin: number } {
  const window = useWindowDimensions();
  const width = Math.min(window.width, PAGE_MAX_WIDTH);
  return { width, margin: (window.width - width) / 2 };
}
