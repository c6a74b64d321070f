import { type Finding, quote } from "./finding";
import { isShown, reachableArea } from "./page";

const MIN_TARGET_POINTS = 44;

const ROLES = [
  "button",
  "link",
  "checkbox",
  "radio",
  "switch",
  "tab",
  "menuitem",
  "option",
  "slider",
  "textbox",
];
/** What takes the focus without a role is a control too: a pressable view whose role was forgotten. */
const CONTROLS = [
  "button",
  "a[href]",
  "input",
  "textarea",
  "[tabindex='0']",
  ...ROLES.map((role) => `[role=${role}]`),
];

function controlsIn(layer: Element): Element[] {
  return [...layer.querySelectorAll(CONTROLS.join())].filter(
    // A window keeps the focus inside itself between two empty stops.
    (control) => isShown(control) && !control.matches("[role=none], [role=presentation]"),
  );
}

function nameOf(control: Element): string {
  const labelled = document.getElementById(control.getAttribute("aria-labelledby") ?? "");
  const names = [
    control.ariaLabel,
    labelled?.textContent,
    control instanceof HTMLInputElement ? control.labels?.[0]?.textContent : control.textContent,
    control.querySelector("[aria-label]")?.ariaLabel,
  ];
  return names.find((name) => name?.trim()) ?? "";
}

function describe(control: Element): string {
  const name = nameOf(control) || control.getAttribute("data-testid") || control.parentElement?.textContent;
  // The keys of a grid of emoji are one finding, not hundreds.
  const isEmoji = /^\p{Extended_Pictographic}\S*$/u.test(name ?? "");
  return `${control.role ?? control.localName} ${isEmoji ? "with an emoji" : quote(name ?? "")}`;
}

export function findNamelessControls(layer: Element): Finding[] {
  return controlsIn(layer)
    .filter((control) => !nameOf(control))
    .map((control) => ({ kind: "no name", subject: describe(control) }));
}

export function findSmallTargets(layer: Element): Finding[] {
  return controlsIn(layer).flatMap((control) => {
    // A link within a sentence can only be as high as its line.
    if (getComputedStyle(control).display === "inline") return [];
    const size = targetSize(control);
    if (size.every((side) => side >= MIN_TARGET_POINTS)) return [];
    return { kind: "small target", subject: describe(control), detail: size.join(" × ") };
  });
}

/** With the control's `hitSlop`, as far as no view around it cuts that off. */
function targetSize(control: Element): number[] {
  const target = control.querySelector(":scope > [data-touch-area]") ?? control;
  const box = target.getBoundingClientRect();
  const area = reachableArea(target);
  return [
    Math.min(box.right, area.right) - Math.max(box.left, area.left),
    Math.min(box.bottom, area.bottom) - Math.max(box.top, area.top),
  ].map(Math.round);
}
