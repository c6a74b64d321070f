/*
 * Describes the tabs of the main screen: a lazily fetched screen, a title and an icon for each.
 * The icons are imported directly, so the bar can draw a tab whose screen has not been fetched
 * yet. `MainNavigator` walks the table through `entriesOf`, which makes the order of the entries
 * the order of the tabs.
 */
import type { ComponentType } from "react";
import type { TextKey } from "../../../foundation/i18n/bundles";
import type { TabRoutes } from "../../../routes/routes";
import { IconChat, IconPhone, type IconProps, IconSliders, IconUsers } from "../../../uikit/UiKit";
import { lazyScreen } from "../lazyScreen";
import type { RouteEntry } from "./routeEntry";

/**
 * Narrows the route entry: the title, optional elsewhere, is required here because it is the tab's
 * label. `filled` is what the navigator passes to the icon of the focused tab.
 */
type TabEntry = RouteEntry & { title: TextKey; Icon: ComponentType<IconProps & { filled?: boolean }> };

/** From left to right. */
export const TAB_ROUTES: Record<keyof TabRoutes, TabEntry> = {
  Chats: {
    screen: lazyScreen(async () => (await import("../../../chats/list/screen/ChatsScreen")).ChatsScreen),
    title: "tabs.chats",
    Icon: IconChat,
  },
  Contacts: {
    screen: lazyScreen(
      async () => (await import("../../../chats/contacts/screen/ContactsScreen")).ContactsScreen,
    ),
    title: "tabs.contacts",
    Icon: IconUsers,
  },
  Calls: {
    screen: lazyScreen(async () => (await import("../../../calls/screens/CallsScreen")).CallsScreen),
    title: "tabs.calls",
    Icon: IconPhone,
  },
  Settings: {
    screen: lazyScreen(async () => (await import("../../settings/tab/SettingsScreen")).SettingsScreen),
    title: "tabs.settings",
    Icon: IconSliders,
  },
};
