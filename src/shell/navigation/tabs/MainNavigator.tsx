/*
 * Builds the tab navigator out of `TAB_ROUTES` and keeps the badges apart from it. The navigator
 * gets the titles, icons and screens, each screen inside the crash boundary of `guardedScreen`.
 * The bar is drawn by a component of its own, which reads the badges and adds them to the tabs'
 * descriptors just before `TabBar` gets them.
 */
import { t } from "../../../foundation/i18n/translate";
import { type BottomTabBarProps, createBottomTabNavigator } from "../../../platform/navigation";
import type { TabRoutes } from "../../../routes/routes";
import { usePageColumn } from "../../../uikit/frames/pageColumn";
import { guardedScreen } from "../guardedScreen";
import { entriesOf } from "../tables/routeEntry";
import { TAB_ROUTES } from "../tables/tabRoutes";
import { TabBar } from "./TabBar";
import { useTabBadges } from "./useTabBadges";

const Tabs = createBottomTabNavigator<TabRoutes>();

/**
 * It returns an element instead of calling the hook itself, so that the subscription to the badges
 * belongs to `TabBarWithBadges` and not to the navigator.
 */
const drawTabBar = (props: BottomTabBarProps) => <TabBarWithBadges {...props} />;

/** Badges change with every message. As options of the navigator they would redraw all of it each time. */
function TabBarWithBadges({ descriptors, ...props }: BottomTabBarProps) {
  const badges = useTabBadges();
  // The descriptors come from the navigator, so the map and each changed entry are copied and the
  // originals stay as they were.
  const withBadges = { ...descriptors };
  for (const { key, name } of props.state.routes) {
    const descriptor = descriptors[key];
    // A count of 0 becomes undefined, which draws no badge, while 3 stays 3. An empty text, which
    // `Tab` would draw as a dot, is dropped in the same way.
    const tabBarBadge = badges[name as keyof TabRoutes] || undefined;
    if (descriptor) withBadges[key] = { ...descriptor, options: { ...descriptor.options, tabBarBadge } };
  }
  return <TabBar {...props} descriptors={withBadges} />;
}

export function MainNavigator() {
  // The margin goes to the scenes only, so the bar itself is not narrowed by it.
  const sceneStyle = { paddingHorizontal: usePageColumn().margin };
  return (
    <Tabs.Navigator
      tabBar={drawTabBar}
      screenOptions={{ headerShown: false, sceneStyle }}
      screenLayout={guardedScreen}
    >
      {entriesOf(TAB_ROUTES).map(([name, entry]) => (
        <Tabs.Screen
          key={name}
          name={name}
          options={{
            title: t(entry.title),
            tabBarIcon: ({ focused, color, size }) => (
              <entry.Icon filled={focused} color={color} size={size} />
            ),
          }}
          component={entry.screen}
        />
      ))}
    </Tabs.Navigator>
  );
}
