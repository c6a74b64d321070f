import { t } from "../../foundation/i18n/translate";
import { Alert, Linking } from "../../foundation/trackedToolkit";
import { setString } from "../../platform/clipboard";
import { toast } from "../../uikit/modals/toast";

// `url` is the address as the message has it, which is shown and copied; `href` is its `safeHref`, which opens.

export interface Link {
  url: string;
  autolink?: boolean;
  selfLabeled?: boolean;
}

/** The reader has seen the address already: it is the link's own text. */
export function opensWithoutConfirm(link: Link): boolean {
  return link.autolink === true || link.selfLabeled === true;
}

export function pressLink(link: Link, href: string): void {
  if (opensWithoutConfirm(link)) {
    openUrl(href);
    return;
  }
  Alert.alert(t("chats.link.openTitle"), link.url, [
    { text: t("common.cancel"), style: "cancel" },
    { text: t("chats.link.open"), onPress: () => openUrl(href) },
  ]);
}

export function longPressLink(url: string, href: string): void {
  Alert.alert(url, undefined, [
    { text: t("chats.link.open"), onPress: () => openUrl(href) },
    { text: t("chats.link.copy"), onPress: () => copy(url, t("web.group.copied")) },
    { text: t("common.cancel"), style: "cancel" },
  ]);
}

export function copyCode(text: string): void {
  copy(text, t("profileLink.copied"));
}

function copy(text: string, confirmation: string): void {
  setString(text);
  toast(confirmation);
}

function openUrl(href: string): void {
  // The error is not logged, because it would contain the address, which is part of a message.
  Linking.openURL(href).catch(() => console.warn("[richtext] ссылка не открылась"));
}
