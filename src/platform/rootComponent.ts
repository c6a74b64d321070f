import { type ComponentType, createElement } from "react";
import { createRoot } from "react-dom/client";
import { profile } from "./internal/profile";

/** A page has no start without a screen, so the root component is shown as soon as it is named. */
export function registerRootComponent(
  manifest: { name: string; displayName: string },
  Root: ComponentType,
): void {
  document.title = `${manifest.displayName} · ${profile}`;
  const container = document.querySelector("#root") ?? document.body;
  createRoot(container, { identifierPrefix: manifest.name }).render(createElement(Root));
}
