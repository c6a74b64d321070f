import type { ComponentType } from "react";
import type { TextKey } from "../../../foundation/i18n/bundles";

/**
 * A screen takes no props: it has `useRouteParams` and the navigation hooks.
 * All but the sign-in's screens are entered through `lazyScreen`, which keeps them out of the first load.
 */
export interface RouteEntry {
  screen: ComponentType & { preload?(): Promise<void> };
  /** Stands in the header, if there is one, and is what a screen reader says when the page opens. */
  title?: TextKey;
}

export async function preload({ screen }: RouteEntry): Promise<void> {
  await screen.preload?.();
}

/** In the table's order. */
export function entriesOf<Name extends string, Entry>(table: Record<Name, Entry>): [Name, Entry][] {
  return Object.entries(table) as [Name, Entry][];
}
