import { type ComponentProps, type MouseEvent, useEffect, useRef } from "react";
import type { GestureResponderEvent } from "react-native";
import { Text as WebText } from "react-native-web";
import { setTimer } from "../clock";

// Both as in react-native-web's `Pressable`, so that a link feels like the bubble around it.
const LONG_PRESS_MS = 500;
const SLOP_POINTS = 10;

type OnPress = ((event: GestureResponderEvent) => unknown) | null | undefined;

/** A mouse event has what handlers read of a press: `pageX`, `pageY` and the target. */
const asPress = (event: unknown) => event as GestureResponderEvent;

/** A browser makes a click of a finger that lifts, and it would land on what the long press has just opened. */
export function withoutClickOnLift(onLongPress: OnPress) {
  if (!onLongPress) return undefined;
  return (event: GestureResponderEvent) => {
    if ("type" in event.nativeEvent && event.nativeEvent.type === "touchstart") refuseNextLift();
    return onLongPress(event);
  };
}

function refuseNextLift(): void {
  const touch = new AbortController();
  const options = { capture: true, passive: false, signal: touch.signal };
  const end = (event: Event) => {
    if (event.type === "touchend" && event.cancelable) event.preventDefault();
    touch.abort();
  };
  // The end of a touch on an element that has gone meanwhile never arrives; the next touch then tells.
  for (const type of ["touchend", "touchcancel", "touchstart"]) window.addEventListener(type, end, options);
}

/** Asked when the mouse goes down: on a Mac, the same press then selects the word under it. */
let isOnSelection = false;

function onMouseDown({ clientX, clientY }: MouseEvent): void {
  const selection = getSelection();
  isOnSelection = false;
  if (!selection || selection.isCollapsed) return;
  const range = selection.getRangeAt(0);
  const place = document.caretPositionFromPoint?.(clientX, clientY);
  // Older browsers have only this one.
  const caret = document.caretRangeFromPoint?.(clientX, clientY);
  if (place) isOnSelection = range.isPointInRange(place.offsetNode, place.offset);
  else if (caret) isOnSelection = range.isPointInRange(caret.startContainer, caret.startOffset);
}

/** The browser's own menu copies just what is selected. The menu key asks for the app's. */
const wantsBrowserMenu = ({ button, ctrlKey }: MouseEvent) => isOnSelection && (button === 2 || ctrlKey);

/** What a finger does by resting, a mouse does with its other button and a keyboard with its menu key. */
export function contextMenuAsLongPress(onLongPress: OnPress) {
  if (!onLongPress) return undefined;
  return {
    onMouseDown,
    onContextMenu(event: MouseEvent) {
      if (wantsBrowserMenu(event)) return event.stopPropagation();
      // A resting finger asks for the menu too; its control has refused that, and times the press itself.
      // On a busy page it goes on refusing for a moment after the finger has lifted, also to a mouse.
      const isMouse = "pointerType" in event.nativeEvent && event.nativeEvent.pointerType === "mouse";
      if (event.isDefaultPrevented() && !isMouse) return;
      event.preventDefault();
      event.stopPropagation();
      onLongPress(asPress(event));
    },
  };
}

/** On a control that answers to a long press alone, such as a bubble, Enter is that press. */
export function enterAsLongPress(onLongPress: OnPress) {
  if (!onLongPress) return undefined;
  return {
    onKeyDown(
      event: Record<"nativeEvent" | "target" | "currentTarget", unknown> & { preventDefault(): void },
    ) {
      const { nativeEvent, target, currentTarget } = event;
      const isEnter = nativeEvent instanceof KeyboardEvent && nativeEvent.key === "Enter";
      if (!isEnter || nativeEvent.repeat || target !== currentTarget) return;
      event.preventDefault();
      onLongPress(asPress(event));
    },
  };
}

type PressableTextProps = ComponentProps<typeof WebText> & { onPress?: OnPress; onLongPress?: OnPress };

/** A text with `onLongPress`, which react-native-web ignores. */
export function LongPressText({ onPress, onLongPress, ...props }: PressableTextProps) {
  const press = useRef<{ x: number; y: number; cancel(): void }>(undefined);
  const wasLong = useRef(false);

  function release() {
    press.current?.cancel();
    press.current = undefined;
  }
  useEffect(() => () => press.current?.cancel(), []);

  const handlers = {
    onStartShouldSetResponder: () => true,
    onResponderGrant(event: GestureResponderEvent) {
      wasLong.current = false;
      const cancel = setTimer(() => {
        wasLong.current = true;
        withoutClickOnLift(onLongPress)?.(event);
      }, LONG_PRESS_MS);
      press.current = { x: event.nativeEvent.pageX, y: event.nativeEvent.pageY, cancel };
    },
    onResponderMove({ nativeEvent: { pageX, pageY } }: GestureResponderEvent) {
      const start = press.current;
      if (start && Math.hypot(pageX - start.x, pageY - start.y) > SLOP_POINTS) release();
    },
    onResponderRelease: release,
    onResponderTerminate: release,
    onMouseDown,
    onContextMenu(event: MouseEvent) {
      if (wantsBrowserMenu(event)) return event.stopPropagation();
      event.preventDefault();
      event.stopPropagation();
      // A finger's menu request and the timer race each other; a mouse's comes without a press.
      const pressing = press.current !== undefined;
      if (!(pressing && wasLong.current)) onLongPress?.(asPress(event));
      wasLong.current = pressing;
      release();
    },
    onPress(event: GestureResponderEvent) {
      if (!wasLong.current) onPress?.(event);
      wasLong.current = false;
    },
  };
  return <WebText {...props} {...handlers} />;
}
