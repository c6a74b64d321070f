/*
 * Renders the routes that `ROUTES_OF_STAGE` lists for the given stage, with the title and frame
 * from each entry. In the stage `pinSetup` a screen also waits until the bootstrap is done.
 */
import { memo, type ReactElement } from "react";
import { t } from "../../foundation/i18n/translate";
import { createStackNavigator } from "../../platform/navigation";
import type { RootRoutes } from "../../routes/routes";
import type { AppStage } from "../../session/account/stage";
import { useIsBootstrapBusy } from "../startup/bootstrap/runner";
import { useFrameOptions } from "./frames";
import { guardedScreen } from "./guardedScreen";
import { MAIN_ROUTES, STAGE_ROUTES, type StackEntry } from "./tables/rootRoutes";
import { entriesOf } from "./tables/routeEntry";

const Stack = createStackNavigator<RootRoutes>();

/**
 * The `Record` type makes a stage without routes a compile error. Only `main` has a whole table;
 * the other stages have a single route, with nothing beneath it to go back to.
 */
const ROUTES_OF_STAGE: Record<AppStage, [keyof RootRoutes, StackEntry][]> = {
  auth: [["Auth", STAGE_ROUTES.Auth]],
  pending: [["PrimarySwitchQuarantine", STAGE_ROUTES.PrimarySwitchQuarantine]],
  pinSetup: [["PinSetupRequired", STAGE_ROUTES.PinSetupRequired]],
  main: entriesOf(MAIN_ROUTES),
};

/** Holds the routes of one stage only, so a change of stage drops every screen of the one before. */
export const RootStack = memo(function RootStack({ stage }: { stage: AppStage }) {
  const optionsOf = useFrameOptions();
  return (
    <Stack.Navigator screenLayout={guardedScreen}>
      {ROUTES_OF_STAGE[stage].map(([name, entry]) => (
        <Stack.Screen
          key={name}
          name={name}
          options={{ title: entry.title && t(entry.title), ...optionsOf(entry) }}
          layout={stage === "pinSetup" ? afterBootstrap : undefined}
          component={entry.screen}
        />
      ))}
    </Stack.Navigator>
  );
});

/**
 * A screen's own `layout` takes the place of the navigator's `screenLayout`, so the guard has to
 * be applied here again.
 */
const afterBootstrap = ({ children }: { children: ReactElement }) =>
  guardedScreen({ children: <AfterBootstrap>{children}</AfterBootstrap> });

/** The PIN field would raise the keyboard under the bootstrap's overlay. */
function AfterBootstrap({ children }: { children: ReactElement }) {
  // The children are left out, not hidden, so no field is mounted that could take the focus. If
  // the bootstrap becomes busy again, they unmount and lose their local state.
  return useIsBootstrapBusy() ? null : children;
}
