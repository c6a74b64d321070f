import { commonEnds } from "./commonEnds";

/**
 * Gives `target` copies of the wanted nodes for children; false when it had them already.
 * Only the stretch that differs is touched: styling and laying out hundreds of new spans takes several frames.
 */
export function copyChildren(target: Node, wanted: readonly Node[]): boolean {
  const present = [...target.childNodes];
  const { head, tail } = commonEnds(present, wanted, (a, b) => a.isEqualNode(b));
  const stale = present.slice(head, present.length - tail);
  const fresh = wanted.slice(head, wanted.length - tail);

  for (const [index, node] of fresh.entries()) {
    const old = stale[index];
    if (!old) target.insertBefore(node.cloneNode(true), present[present.length - tail] ?? null);
    else if (isSameElement(old, node)) copyChildren(old, [...node.childNodes]);
    else old.replaceWith(node.cloneNode(true));
  }
  for (const surplus of stale.slice(fresh.length)) surplus.remove();
  return stale.length + fresh.length > 0;
}

/** The same tag and attributes, whatever is inside. */
function isSameElement(a: Node, b: Node): boolean {
  return a instanceof Element && a.cloneNode().isEqualNode(b.cloneNode());
}
