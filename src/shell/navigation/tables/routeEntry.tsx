import type { ComponentType } from "react";
import type { TextKey } from "../../../foundation/i18n/bundles";
import { t } from "../../../foundation/i18n/translate";
import { MissingScreen } from "../MissingScreen";

/** Stands for a screen that this version does not have. Its route shows a page that says so. */
export const MISSING = "missing";

/**
 * A screen takes no props: it has `useRouteParams` and the navigation hooks.
 * All but the sign-in's screens are entered through `lazyScreen`, which keeps them out of the first load.
 */
export type RouteEntry =
  | { screen: ComponentType & { preload?(): Promise<void> }; title?: TextKey }
  | { screen: typeof MISSING; title: TextKey };

/** What a navigator's `Screen` needs to draw the entry. */
export function screenProps(entry: RouteEntry) {
  if (entry.screen !== MISSING) return { component: entry.screen };
  const { title } = entry;
  return { children: () => <MissingScreen name={t(title)} /> };
}

export async function preload({ screen }: RouteEntry): Promise<void> {
  if (screen !== MISSING) await screen.preload?.();
}

/** In the table's order. */
export function entriesOf<Name extends string, Entry>(table: Record<Name, Entry>): [Name, Entry][] {
  return Object.entries(table) as [Name, Entry][];
}
