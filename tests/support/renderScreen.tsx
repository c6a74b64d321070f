import { render } from "@testing-library/react";
import type { ComponentType } from "react";
import { ThemeProvider } from "../../src/foundation/theme";
import {
  createNavigationContainerRef,
  createStackNavigator,
  NavigationContainer,
  type ParamListBase,
} from "../../src/platform/navigation";
import { SafeAreaProvider } from "../../src/platform/safeArea";
import type { RouteName } from "../../src/routes/routes";

interface ScreenOptions {
  /** The route under which the screen is shown. */
  name?: RouteName;
  params?: object;
  /** Where the screen may lead: each route with its real screen, or with null for an empty one. */
  routes?: Partial<Record<RouteName, ComponentType | null>>;
  /** The routes that lie under the screen, lowest first; empty screens unless `routes` names them. */
  over?: RouteName[];
}

const Stack = createStackNavigator<ParamListBase>();
const Empty = () => null;

/** Draws a screen as the app does, inside the theme and a stack, but without slides and without the app's services. */
export function renderScreen(Screen: ComponentType, options: ScreenOptions = {}) {
  const { name = "Main", params, routes, over = [] } = options;
  const screens = { ...Object.fromEntries(over.map((route) => [route, null])), ...routes, [name]: Screen };
  const initialState = { routes: [...over.map((route) => ({ name: route })), { name, params }] };
  const navigation = createNavigationContainerRef<ParamListBase>();

  const view = render(
    <ThemeProvider>
      <SafeAreaProvider>
        <NavigationContainer ref={navigation} initialState={initialState}>
          <Stack.Navigator screenOptions={{ headerShown: false, animation: "none" }}>
            {Object.entries(screens).map(([route, component]) => (
              <Stack.Screen key={route} name={route} component={component ?? Empty} />
            ))}
          </Stack.Navigator>
        </NavigationContainer>
      </SafeAreaProvider>
    </ThemeProvider>,
  );

  return {
    ...view,
    navigation,
    /** The name and the parameters of the route on top. */
    route: () => ({ name: navigation.getCurrentRoute()?.name, params: navigation.getCurrentRoute()?.params }),
    /** The names of the stack's routes, lowest first. */
    stack: () => navigation.getRootState()?.routes.map((route) => route.name),
  };
}
