import { createListeners } from "../listeners";

export const mapRequestHeaders = new Map<string, { value: string; origin: string }>();
export const headerChanges = createListeners<void>();

const originOf = (url: string) => (URL.canParse(url) ? new URL(url).origin : undefined);

/** Null removes the header. A style may name tiles and fonts anywhere, so only one origin ever gets it. */
export function setMapRequestHeader(name: string, value: string | null, onlyOrigin: string): void {
  if (value === null) mapRequestHeaders.delete(name);
  else mapRequestHeaders.set(name, { value, origin: new URL(onlyOrigin).origin });
  headerChanges.emit();
}

export function headersFor(url: string): Record<string, string> {
  const wanted = [...mapRequestHeaders].filter(([, { origin }]) => origin === originOf(url));
  return Object.fromEntries(wanted.map(([name, { value }]) => [name, value]));
}
