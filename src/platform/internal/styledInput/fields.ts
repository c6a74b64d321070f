import { copyChildren } from "./copyChildren";
import type { TextSelection } from "./selection";

/** The element that the user types into. */
export interface Field {
  text(): string;
  /** Makes the field show what the mirror holds. False when it did already. */
  show(mirror: Element): boolean;
  /** Absent while the page's selection lies elsewhere. */
  selection(): TextSelection | undefined;
  select(selection: TextSelection): void;
}

/** For Node, whose page cannot be edited: the text without its styles. */
export function plainField(area: HTMLTextAreaElement): Field {
  return {
    text: () => area.value,
    show({ textContent }) {
      if (area.value === textContent) return false;
      area.value = textContent;
      return true;
    },
    selection: () => ({ start: area.selectionStart, end: area.selectionEnd }),
    select: ({ start, end }) => area.setSelectionRange(start, end),
  };
}

/**
 * A line feed at the very end draws no line, so the browser doubles it.
 * One is dropped when reading and added when writing.
 */
export function styledField(element: HTMLElement): Field {
  Object.assign(element, { contentEditable: "plaintext-only", role: "textbox", ariaMultiLine: "true" });
  const text = () => textOf(element).replace(/\n$/, "");

  function offsetOf(node: Node, offset: number): number {
    const range = new Range();
    range.setStart(element, 0);
    range.setEnd(node, offset);
    return (hasBreaks(element) ? textOf(range.cloneContents()) : range.toString()).length;
  }

  function placeOf(offset: number): [Node, number] {
    const walker = document.createTreeWalker(element, NodeFilter.SHOW_TEXT);
    let left = offset;
    for (let node = walker.nextNode(); node; node = walker.nextNode()) {
      const { length } = textOf(node);
      if (left <= length) return [node, left];
      left -= length;
    }
    return [element, element.childNodes.length];
  }

  return {
    text,
    show(mirror) {
      const { textContent } = mirror;
      // Empty spans would hide the placeholder.
      const wanted: Node[] = textContent === "" ? [] : [...mirror.childNodes];
      if (textContent.endsWith("\n")) wanted.push(new Text("\n"));
      return copyChildren(element, wanted);
    },
    selection() {
      const selection = document.getSelection();
      const range = selection?.rangeCount ? selection.getRangeAt(0) : undefined;
      if (!range || !element.contains(range.commonAncestorContainer)) return undefined;
      const { length } = text();
      const end = Math.min(offsetOf(range.endContainer, range.endOffset), length);
      const start = range.collapsed ? end : Math.min(offsetOf(range.startContainer, range.startOffset), end);
      return { start, end };
    },
    select({ start, end }) {
      document.getSelection()?.setBaseAndExtent(...placeOf(start), ...placeOf(end));
      if (start === text().length) element.scrollTop = element.scrollHeight;
    },
  };
}

/** The browser sometimes types a line feed as an element, which its own, far quicker readers of text skip. */
function hasBreaks(node: Node): boolean {
  return (node instanceof Element || node instanceof DocumentFragment) && node.querySelector("br") !== null;
}

function textOf(node: Node): string {
  if (node.nodeName === "BR") return "\n";
  return hasBreaks(node) ? Array.from(node.childNodes, textOf).join("") : (node.textContent ?? "");
}
