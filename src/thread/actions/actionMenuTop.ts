/** Between the card and the finger, and between the card and the screen's edge. */
export const ACTION_MENU_GAP = 12;

interface MenuRoom {
  anchorY: number;
  menuHeight: number;
  screenHeight: number;
  topInset: number;
  bottomInset: number;
}

/**
 * The menu opens under the finger if it fits there, else above it. If it fits nowhere, its top stays in
 * sight.
 */
export function actionMenuTop({
  anchorY,
  menuHeight,
  screenHeight,
  topInset,
  bottomInset,
}: MenuRoom): number {
  const least = topInset + ACTION_MENU_GAP;
  const most = screenHeight - bottomInset - ACTION_MENU_GAP - menuHeight;
  const below = anchorY + ACTION_MENU_GAP;
  const wanted = below <= most ? below : anchorY - ACTION_MENU_GAP - menuHeight;
  return Math.max(least, Math.min(wanted, most));
}
