const CONTROLS = ':is(button, [role][tabindex="0"]):not(:disabled, [aria-disabled="true"], [tabindex="-1"])';

const STEPS: Partial<Record<string, 1 | -1>> = { ArrowDown: 1, ArrowRight: 1, ArrowUp: -1, ArrowLeft: -1 };

interface KeyEvent {
  nativeEvent: { key: string };
  target: unknown;
  currentTarget: unknown;
  preventDefault(): void;
}

/** Where an arrow key leads in a list that belongs to a field, which keeps the focus. */
export function listStepOf({ nativeEvent }: { nativeEvent: unknown }): 1 | -1 | undefined {
  // With Shift the key selects text, and an input method has a list of its own.
  if (!(nativeEvent instanceof KeyboardEvent) || nativeEvent.shiftKey || nativeEvent.isComposing) return;
  if (nativeEvent.key === "ArrowDown" || nativeEvent.key === "ArrowUp") return STEPS[nativeEvent.key];
}

/** The `onKeyDown` of a menu: up and down go round its lines, left and right along one line. */
export function moveFocusByArrows(event: KeyEvent): void {
  const { nativeEvent, target, currentTarget: menu } = event;
  const step = STEPS[nativeEvent.key];
  if (!step || !(menu instanceof HTMLElement) || !(target instanceof HTMLElement)) return;
  // Fields and sliders need the arrows themselves; so does a window that was opened from this one.
  if (!menu.contains(target) || target.matches("input, textarea, [contenteditable], [role=slider]")) return;
  event.preventDefault();

  const controls = [...menu.querySelectorAll<HTMLElement>(CONTROLS)];
  if (step < 0) controls.reverse();
  const place = controls.indexOf(target);
  const ahead = [...controls.slice(place + 1), ...controls.slice(0, place)];
  const isSideways = nativeEvent.key === "ArrowLeft" || nativeEvent.key === "ArrowRight";
  const next = place < 0 ? controls[0] : ahead.find((one) => areInOneLine(one, target) === isSideways);
  next?.focus();
}

function areInOneLine(one: Element, other: Element): boolean {
  const { top, height } = one.getBoundingClientRect();
  const line = other.getBoundingClientRect();
  return top + height / 2 > line.top && top + height / 2 < line.bottom;
}
