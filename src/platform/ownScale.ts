import { isInOutline } from "./internal/desk/outline";
import { isNode } from "./internal/runtime";

let holders = 0;

/**
 * For a view that covers the screen and zooms its own content, if at all: takes back a pinch that has enlarged the page,
 * so that all buttons are in sight, and allows none until the returned function is called.
 */
export function keepOwnScale(): () => void {
  holders += 1;
  apply();
  return () => {
    holders -= 1;
    apply();
  };
}

function apply(): void {
  if (isNode) return;
  const isKept = holders > 0;
  // A pinch enlarges the whole desk, never a frame of it.
  const page = isInOutline ? parent.document : document;
  const viewport = page.querySelector<HTMLMetaElement>("meta[name=viewport]");
  if (viewport) {
    const content = viewport.content.replace(/, maximum-scale=1$/, "");
    viewport.content = isKept ? `${content}, maximum-scale=1` : content;
  }
  // Some browsers let a pinch pass the limit.
  document.documentElement.style.touchAction = isKept ? "pan-x pan-y" : "";
}
