import { element } from "./element";

/** A page in the app's place that says why it cannot open, and what to do. */
export function showNotice(title: string, hint: string, ...more: HTMLElement[]): HTMLElement {
  const notice = element(
    "div",
    { className: "notice", role: "alert" },
    element("div", { className: "mascot" }),
    element("h2", {}, title),
    element("p", {}, hint),
    ...more,
  );
  return (document.querySelector("main") ?? document.body).appendChild(notice);
}
