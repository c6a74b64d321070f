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

const drawTabBar = (props: BottomTabBarProps) => <TabBar {...props} />;

export function MainNavigator() {
  const badges = useTabBadges();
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
            tabBarBadge: badges[name] || undefined,
          }}
          component={entry.screen}
        />
      ))}
    </Tabs.Navigator>
  );
}
