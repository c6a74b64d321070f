/*
 * Lists the names of the routes whose entry holds the `MISSING` marker in place of a component,
 * over the stage, sign-in, main and tab tables together.
 */
import { AUTH_ROUTES } from "./authRoutes";
import { MAIN_ROUTES, STAGE_ROUTES } from "./rootRoutes";
import { MISSING } from "./routeEntry";
import { TAB_ROUTES } from "./tabRoutes";

export function routesWithoutScreen(): string[] {
  // The tables are merged by name, so if two shared a name, only the entry of the later one would
  // be looked at.
  return Object.entries({ ...STAGE_ROUTES, ...AUTH_ROUTES, ...MAIN_ROUTES, ...TAB_ROUTES })
    .filter(([, { screen }]) => screen === MISSING)
    .map(([name]) => name);
}
