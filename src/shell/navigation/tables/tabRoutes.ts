import type { ComponentType } from "react";
import { ContactsScreen } from "../../../chats/contacts/screen/ContactsScreen";
import { ChatsScreen } from "../../../chats/list/screen/ChatsScreen";
import type { TextKey } from "../../../foundation/i18n/bundles";
import type { TabRoutes } from "../../../routes/routes";
import { IconChat, IconPhone, type IconProps, IconSliders, IconUsers } from "../../../uikit/UiKit";
import { SettingsScreen } from "../../settings/tab/SettingsScreen";
import { MISSING, type RouteEntry } from "./routeEntry";

type TabEntry = RouteEntry & { title: TextKey; Icon: ComponentType<IconProps & { filled?: boolean }> };

/** From left to right. */
export const TAB_ROUTES: Record<keyof TabRoutes, TabEntry> = {
  Chats: { screen: ChatsScreen, title: "tabs.chats", Icon: IconChat },
  Contacts: { screen: ContactsScreen, title: "tabs.contacts", Icon: IconUsers },
  Calls: { screen: MISSING, title: "tabs.calls", Icon: IconPhone },
  Settings: { screen: SettingsScreen, title: "tabs.settings", Icon: IconSliders },
};
