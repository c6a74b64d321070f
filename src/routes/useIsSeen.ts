import { useScreensInSight } from "../foundation/inSight";
import { useIsFocused } from "../platform/navigation";

/** Whether the user sees the screen that asks. */
export function useIsSeen(): boolean {
  const areScreensInSight = useScreensInSight();
  return useIsFocused() && areScreensInSight;
}
