import type { ReactNode } from "react";
import type { GestureResponderEvent, Insets } from "react-native";

type HitSlop = Insets | number | null | undefined;
type OnPress = ((event: GestureResponderEvent) => unknown) | undefined;

/** What a fingertip hits reliably. */
const MIN_TARGET_POINTS = 44;

/**
 * react-native-web ignores `hitSlop`. Here it becomes an unseen child that reaches past the control's
 * edges, by the slop or as far as makes 44 points, whichever is more. `hitSlop={0}` asks for the latter alone.
 */
export function withTouchArea(hitSlop: HitSlop, children: ReactNode): ReactNode {
  if (hitSlop === undefined || hitSlop === null) return children;
  const inset = (["top", "right", "bottom", "left"] as const)
    .map((side) => (typeof hitSlop === "number" ? hitSlop : (hitSlop[side] ?? 0)))
    .map((slop) => `min(${-slop}px, 50% - ${MIN_TARGET_POINTS / 2}px)`)
    .join(" ");
  return (
    <>
      <span data-touch-area="" style={{ position: "absolute", zIndex: -1, inset }} />
      {children}
    </>
  );
}

/** A press is a bare click in react-native-web; a phone also tells where in the control it fell. */
export function withPressLocation(onPress: OnPress): OnPress {
  return (
    onPress &&
    ((event) => {
      const [click, control]: unknown[] = [event.nativeEvent, event.currentTarget];
      if (click instanceof MouseEvent && control instanceof Element) {
        const { left, top } = control.getBoundingClientRect();
        Object.assign(click, { locationX: click.clientX - left, locationY: click.clientY - top });
      }
      return onPress(event);
    })
  );
}
