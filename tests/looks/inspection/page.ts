export interface ShownText {
  node: Text;
  element: Element;
}

export function isShown(element: Element): boolean {
  return (
    element.checkVisibility({ opacityProperty: true, visibilityProperty: true }) &&
    !element.closest("[aria-hidden=true], [inert], .spoken")
  );
}

/** The dialog on top, or else the whole page. */
export function frontLayer(): Element {
  return [...document.querySelectorAll("[aria-modal=true], :modal")].findLast(isShown) ?? document.body;
}

/** The element itself, then what it lies in. */
export function lineage(element: Element | null): Element[] {
  return element ? [element, ...lineage(element.parentElement)] : [];
}

export function textsIn(layer: Element): ShownText[] {
  return [...layer.querySelectorAll("*")]
    .filter(isShown)
    .flatMap((element) =>
      [...element.childNodes].flatMap((node) =>
        node instanceof Text && node.data.trim() ? { node, element } : [],
      ),
    );
}

/** The fields that show their placeholder. */
export function emptyFieldsIn(layer: Element): HTMLInputElement[] {
  return [...layer.querySelectorAll("input")].filter(
    (field) => isShown(field) && field.placeholder && !field.value,
  );
}

/** One box for each line on which this stretch of the text stands. */
export function lineBoxes(node: Text, from = 0, to = node.length): DOMRect[] {
  const range = document.createRange();
  range.setStart(node, from);
  range.setEnd(node, to);
  return [...range.getClientRects()].filter(({ width }) => width > 0);
}

/** The area outside of which nothing in the element can be seen or touched, however far one scrolls. */
export function reachableArea(element: Element) {
  const area = { left: -Infinity, right: Infinity, top: -Infinity, bottom: Infinity };
  const axes = [
    ["overflowX", "left", "right"],
    ["overflowY", "top", "bottom"],
  ] as const;
  for (const [overflow, start, end] of axes) {
    for (const outer of lineage(element)) {
      const mode = getComputedStyle(outer)[overflow];
      if (mode === "auto" || mode === "scroll") break;
      if (mode === "visible") continue;
      const box = outer.getBoundingClientRect();
      area[start] = Math.max(area[start], box[start]);
      area[end] = Math.min(area[end], box[end]);
    }
  }
  return area;
}
