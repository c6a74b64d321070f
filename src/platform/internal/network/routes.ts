// Tests lead an origin to another server, or put it out of reach. In the app there are no routes.

const routes = new Map<string, string | null>();
const connections = new Set<{ origin: string; cut(): void }>();

/** A socket belongs to the origin of the pages and calls beside it. */
const originOf = (url: string) => new URL(url.replace(/^ws/, "http")).origin;

/** Where a request for the address really goes; null when it is out of reach. */
export function routed(url: string): string | null {
  if (routes.size === 0 || !URL.canParse(url)) return url;
  const target = routes.get(originOf(url));
  if (target === undefined) return url;
  if (target === null) return null;
  const { pathname, search } = new URL(url);
  return `${url.startsWith("ws") ? target.replace(/^http/, "ws") : target}${pathname}${search}`;
}

/** A lasting connection breaks when its origin gets another route. */
export function cutOnReroute(url: string, cut: () => void): () => void {
  const connection = { origin: originOf(url), cut };
  connections.add(connection);
  return () => connections.delete(connection);
}

export function setRoute(from: string, to: string | null): void {
  const [origin, target] = [originOf(from), to && originOf(to)];
  const previous = routes.has(origin) ? routes.get(origin) : origin;
  routes.set(origin, target);
  if (target === previous) return;
  cutConnections(origin);
}

/** All of them, unless an origin is named. */
export function cutConnections(origin?: string): void {
  for (const connection of [...connections])
    if (origin === undefined || connection.origin === origin) connection.cut();
}

export function clearRoutes(): void {
  routes.clear();
}
