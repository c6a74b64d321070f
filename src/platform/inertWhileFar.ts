import { isNode } from "./internal/runtime";

/** Half a screen. With more the Tab key would skip rows, as the browser brings what takes the focus to the middle. */
const REACH = "50% 0px";

/**
 * A list keeps rows that are far from the screen. The Tab key and screen readers must not leap to them. Only the one
 * that has the focus stays within reach, because from there the keys scroll the list.
 */
export function inertWhileFar(row: unknown, list: unknown): (() => void) | undefined {
  if (isNode || !(row instanceof HTMLElement) || !(list instanceof HTMLElement)) return;
  let isFar = false;
  const update = (focused: EventTarget | null) => {
    row.inert = isFar && !(focused instanceof Node && row.contains(focused));
  };
  const onFocusOut = ({ relatedTarget }: FocusEvent) => update(relatedTarget);
  const observer = new IntersectionObserver(
    (entries) => {
      isFar = entries.at(-1)?.isIntersecting === false;
      update(document.activeElement);
    },
    { root: list, rootMargin: REACH },
  );
  observer.observe(row);
  row.addEventListener("focusout", onFocusOut);
  return () => {
    observer.disconnect();
    row.removeEventListener("focusout", onFocusOut);
  };
}
