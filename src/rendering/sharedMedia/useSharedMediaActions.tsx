/*
 * Decides what a press and a long press on a shared entry do, and renders the overlays they open.
 * A press opens a link, starts a download, or shows the media in the gallery or as a file. A long
 * press opens a menu for the entry. The gallery and the menu are driven by two pieces of state in
 * the hook, which the entry callbacks set and the overlays read and clear.
 */
import { type ReactNode, useMemo, useState } from "react";
import { useChatStore } from "../../chatdata/chatData";
import { type ChatMessage, isMediaGone, type MessageRef } from "../../chatdata/model/message";
import { safeHref } from "../../content/rich/links";
import { t } from "../../foundation/i18n/translate";
import { Linking } from "../../foundation/trackedToolkit";
import { downloadMedia } from "../../media/download/download";
import { setString } from "../../platform/clipboard";
import { useMainNavigation } from "../../routes/routes";
import { MessageActionSheet } from "../../uikit/modals/MessageActionSheet";
import { closingFirst, type SheetAction } from "../../uikit/modals/SheetItem";
import { IconArrowUpRight, IconChat, IconCopy } from "../../uikit/UiKit";
import { MediaGallery } from "../gallery/MediaGallery";
import { isMediaReady } from "../media/mediaFacts";
import { openMediaFile } from "../media/openMediaFile";
import { linkHost } from "./links";
import type { EntryActions } from "./SharedEntry";
import type { SharedMediaEntry } from "./sharedMediaLoading";

export interface SharedMediaActions extends EntryActions {
  /** The gallery and the menu, which the host mounts once. */
  overlays: ReactNode;
}

/**
 * Copies just the two fields, so that state and route parameters do not carry a whole message.
 */
const refOf = ({ senderId, msgId }: MessageRef): MessageRef => ({ senderId, msgId });

export function useSharedMediaActions(conversationId: string, title: string): SharedMediaActions {
  const navigation = useMainNavigation();
  const readOnly = useChatStore((state) => state.conversations[conversationId]?.readOnly);
  const [start, setStart] = useState<MessageRef>();
  // The entry stays while the menu fades out.
  const [menu, setMenu] = useState<{ entry: SharedMediaEntry; visible: boolean }>();
  // Keeps the entry and only turns visible off; with no menu opened yet, the state stays
  // undefined.
  const closeMenu = () => setMenu(menu && { ...menu, visible: false });

  // The empty dependency list keeps the callbacks the same for every row. It holds only because
  // they use state setters and functions of the module; anything taken from props or state here
  // would go stale.
  const actions = useMemo<EntryActions>(
    () => ({
      open(category, { message, links: [link] }) {
        // The order matters. Links are handled first, since they need no media. Media that is not
        // ready is then only fetched, so it takes another press, once it is there, to open it.
        if (category === "links") openLink(link);
        else if (!isMediaReady(message)) fetchUnlessBusyOrGone(message);
        else if (category === "media") setStart(refOf(message));
        else void openMediaFile(message.mediaPath, message.media?.mime, message.media?.fileName);
      },
      longPress: (_category, entry) => setMenu({ entry, visible: true }),
    }),
    [],
  );

  function showInChat(message: ChatMessage, replyTo?: MessageRef) {
    // The thread gets the time of sending along with the reference, as its focusMessage parameter
    // requires.
    const focusMessage = { ...refOf(message), sentAt: message.sentAt };
    navigation.navigate("ChatThread", { conversationId, title, focusMessage, replyTo });
  }

  const itemsOf = ({ message, links }: SharedMediaEntry): SheetAction[] => [
    ...linkItems(links),
    { label: t("sharedMedia.showInChat"), Icon: IconChat, onPress: () => showInChat(message) },
  ];

  const overlays = (
    <>
      <MediaGallery
        conversationId={conversationId}
        chatTitle={title}
        start={start}
        readOnly={readOnly}
        onClose={() => setStart(undefined)}
        onReply={(message) => showInChat(message, refOf(message))}
        onForward={(message) =>
          navigation.navigate("ForwardPicker", {
            sourceConversationId: conversationId,
            addresses: [refOf(message)],
          })
        }
        onShowInChat={(message) => showInChat(message)}
        onMentionPress={(userId) => navigation.navigate("UserCard", { userId })}
      />
      {menu && (
        <MessageActionSheet
          visible={menu.visible}
          onClose={closeMenu}
          items={closingFirst(closeMenu, itemsOf(menu.entry))}
        />
      )}
    </>
  );
  return { ...actions, overlays };
}

/** A press on the row opens the first link, so a single one needs no item of its own. */
function linkItems(links: readonly string[]): SheetAction[] {
  if (links.length === 0) return [];
  const openers = links.map((link) => ({
    label: `${t("sharedMedia.openLink")} ${linkHost(link)}`,
    Icon: IconArrowUpRight,
    onPress: () => openLink(link),
  }));
  const copy = {
    label: t("sharedMedia.copyLink"),
    Icon: IconCopy,
    onPress: () => setString(links.join("\n")),
  };
  // One link gives just the copy item; two links give two openers and a copy item that takes both,
  // one to a line.
  return links.length > 1 ? [...openers, copy] : [copy];
}

function openLink(link: string | undefined): void {
  // An absent link, or one for which safeHref gives nothing, is silently not opened.
  const href = link && safeHref(link);
  // The error would name the address, which is a piece of a message.
  if (href) Linking.openURL(href).catch(() => console.warn("[sharedMedia] ссылка не открылась"));
}

function fetchUnlessBusyOrGone(message: ChatMessage): void {
  // A second press during a download must not start another, and media that is gone cannot be
  // fetched.
  if (message.mediaState !== "downloading" && !isMediaGone(message.mediaState)) void downloadMedia(message);
}
