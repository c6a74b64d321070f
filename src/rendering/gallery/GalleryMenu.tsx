/*
 * Builds the action sheet for one picture or video in the gallery. The message, the settings and
 * the host's limits go to galleryActions, which answers with the actions to offer. Each action is
 * then joined with its look from one table and its effect from another. Results that the user
 * should hear of go out through onNotice.
 */
import type { ChatMessage } from "../../chatdata/model/message";
import { deleteMessageForAll, deleteMessageForMe } from "../../chats/actions/chatCommands";
import type { TextKey } from "../../foundation/i18n/bundles";
import { t } from "../../foundation/i18n/translate";
import { exportNameOf, exportToGallery } from "../../media/galleryExport";
import { useMediaSettingsStore } from "../../media/mediaSettingsStore";
import { hasGallery } from "../../platform/gallery";
import { useSafeAreaInsets } from "../../platform/safeArea";
import { useMyUserId } from "../../session/account/myUserId";
import { ActionSheetLayer } from "../../uikit/modals/ActionSheetLayer";
import { closingFirst } from "../../uikit/modals/SheetItem";
import {
  IconChat,
  type IconComponent,
  IconDownload,
  IconForward,
  IconReply,
  IconShare,
  IconTrash,
} from "../../uikit/UiKit";
import { isMediaReady } from "../media/mediaFacts";
import { type GalleryAction, galleryActions } from "./galleryActions";
import type { GalleryHost } from "./galleryProps";
import { shareMediaFile } from "./shareMediaFile";

interface GalleryMenuProps {
  message: ChatMessage;
  host: GalleryHost;
  onClose(): void;
  onNotice(text: string): void;
}

/**
 * Being a Record over GalleryAction, this table and the effects below fail to compile when a new
 * action lacks an entry.
 */
const LOOKS: Record<GalleryAction, { key: TextKey; Icon: IconComponent; destructive?: true }> = {
  reply: { key: "chats.reply.action", Icon: IconReply },
  forward: { key: "chats.actions.forward", Icon: IconForward },
  showInChat: { key: "sharedMedia.showInChat", Icon: IconChat },
  share: { key: "gallery.share", Icon: IconShare },
  saveToGallery: { key: hasGallery ? "gallery.save" : "gallery.download", Icon: IconDownload },
  deleteForMe: { key: "chats.actions.deleteForMe", Icon: IconTrash, destructive: true },
  deleteForAll: { key: "chats.actions.deleteForAll", Icon: IconTrash, destructive: true },
};

export function GalleryMenu({ message, host, onClose, onNotice }: GalleryMenuProps) {
  const { bottom } = useSafeAreaInsets();
  // The settings hook stands to the left of the && so that it runs at every render. Where there is
  // no gallery, automatic saving counts as off whatever the setting says.
  const offered = galleryActions(message, {
    myUserId: useMyUserId(),
    fileReady: isMediaReady(message),
    autoSaveToGallery: useMediaSettingsStore((state) => state.saveToGallery) && hasGallery,
    readOnly: host.readOnly ?? false,
  });

  // For actions that continue outside the gallery: the host gets the message first and is then
  // closed. This onClose is the host's, not the menu's own. Sharing, saving and deleting do not
  // call it.
  const leavingTo = (callback: (message: ChatMessage) => void) => () => {
    callback(message);
    host.onClose();
  };

  const effects: Record<GalleryAction, () => unknown> = {
    reply: leavingTo(host.onReply),
    forward: leavingTo(host.onForward),
    showInChat: leavingTo(host.onShowInChat),
    share: () =>
      shareMediaFile(message.mediaPath ?? "", message.media?.mime ?? "").catch((error) => {
        console.warn("[gallery] поделиться не удалось:", error);
        onNotice(t("gallery.shareFailed"));
      }),
    // A message without a file and an export that reports failure both come back as false and give
    // the same notice.
    async saveToGallery() {
      if (!(await save(message))) onNotice(t("gallery.saveFailed"));
      // Of a download the browser tells by itself.
      else if (hasGallery) onNotice(t("gallery.saved"));
    },
    deleteForMe: () => deleteMessageForMe(host.conversationId, message),
    deleteForAll: () => deleteMessageForAll(host.conversationId, message),
  };

  const items = offered.map((action) => {
    // The key is taken out because the sheet wants finished text; the icon and the destructive
    // mark pass through as they are.
    const { key, ...look } = LOOKS[action];
    return { ...look, label: t(key), onPress: effects[action] };
  });
  return <ActionSheetLayer onClose={onClose} items={closingFirst(onClose, items)} bottomInset={bottom} />;
}

async function save({ media, mediaPath, msgId }: ChatMessage): Promise<boolean> {
  // Both are needed: the path says what to copy, and the media gives the kind, the name and the
  // MIME type.
  if (!media || !mediaPath) return false;
  return exportToGallery(media.mediaKind, mediaPath, exportNameOf(msgId, media), media.mime);
}
