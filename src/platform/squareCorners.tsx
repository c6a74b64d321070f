import type { ReactNode } from "react";
import { keepLook } from "./internal/page/look";

// One rule of the page squares every view, animated ones and those of libraries included,
// and costs nothing when a view is drawn.
const RULE_ID = "square-corners";
const RULE = "[data-square-corners] :not([data-own-corners] *) { border-radius: 0 !important; }";

export function installSquareCorners(): void {
  if (typeof document === "undefined" || document.getElementById(RULE_ID)) return;
  document.head.append(Object.assign(document.createElement("style"), { id: RULE_ID, textContent: RULE }));
}

export function setSquareCorners(on: boolean): void {
  globalThis.document?.documentElement.toggleAttribute("data-square-corners", on);
  keepLook({ squareCorners: on });
}

/** Exempts its children, and takes no part in layout. A modal among them is drawn elsewhere and is not exempt. */
export function OwnCorners({ children }: { children?: ReactNode }) {
  return (
    <div data-own-corners="" style={{ display: "contents" }}>
      {children}
    </div>
  );
}
