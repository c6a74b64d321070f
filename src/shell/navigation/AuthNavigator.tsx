/*
 * Draws the stack of the sign-in stage from the table `AUTH_ROUTES`, with one screen per entry.
 * They share the `bare` frame and the layout `guardedScreen`, so an entry brings only its title
 * and component.
 */
import { t } from "../../foundation/i18n/translate";
import { createStackNavigator } from "../../platform/navigation";
import type { AuthRoutes } from "../../routes/routes";
import { isTabletDevice } from "../../session/device/deviceId";
import { useFrameOptions } from "./frames";
import { guardedScreen } from "./guardedScreen";
import { AUTH_ROUTES } from "./tables/authRoutes";
import { entriesOf } from "./tables/routeEntry";

/**
 * Made once, outside the component: a navigator created during a render would be a new type each
 * time, and its screens would lose their state.
 */
const Stack = createStackNavigator<AuthRoutes>();

export function AuthNavigator() {
  const optionsOf = useFrameOptions();
  // A tablet is usually a second device, which joins through the phone.
  const first = isTabletDevice() ? "LinkThisDevice" : "Login";
  return (
    <Stack.Navigator
      initialRouteName={first}
      screenOptions={optionsOf({ frame: "bare" })}
      screenLayout={guardedScreen}
    >
      {entriesOf(AUTH_ROUTES).map(([name, entry]) => (
        <Stack.Screen
          key={name}
          name={name}
          options={{ title: entry.title && t(entry.title) }}
          component={entry.screen}
        />
      ))}
    </Stack.Navigator>
  );
}
