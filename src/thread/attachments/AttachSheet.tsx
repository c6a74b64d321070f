/*
 * Shows the menu of things that can be attached to a message. Entries for photos and videos are
 * fixed; the rest depend on which callbacks the caller passes and on whether attachments are
 * already waiting. All are handed to the action sheet through `closingFirst` together with the
 * close callback.
 */
import { t } from "../../foundation/i18n/translate";
import { MessageActionSheet } from "../../uikit/modals/MessageActionSheet";
import { closingFirst } from "../../uikit/modals/SheetItem";
import {
  IconCamera,
  IconFile,
  IconImage,
  IconMapPin,
  IconUser,
  IconVideo,
  IconVideoNote,
} from "../../uikit/UiKit";

interface AttachSheetProps {
  visible: boolean;
  /** Attachments are waiting, and only photos and videos can join them. */
  mediaOnly?: boolean;
  onClose(): void;
  onGallery(): void;
  onCameraPhoto(): void;
  onCameraVideo(): void;
  onVideoNote?(): void;
  onFile(): void;
  onContact(): void;
  onLocation?(): void;
}

/** An entry without its callback is left out. */
export function AttachSheet({ visible, mediaOnly = false, onClose, ...on }: AttachSheetProps) {
  const media = [
    { label: t("chats.attach.gallery"), Icon: IconImage, onPress: on.onGallery },
    { label: t("chats.attach.cameraPhoto"), Icon: IconCamera, onPress: on.onCameraPhoto },
    { label: t("chats.attach.cameraVideo"), Icon: IconVideo, onPress: on.onCameraVideo },
  ];
  // `flatMap` drops an entry by returning an empty list. Unlike a plain filter it also rebuilds
  // the entry with an `onPress` that the compiler knows to be defined. With `mediaOnly` all four
  // go, even those that have a callback.
  const others = [
    { label: t("chats.attach.videoNote"), Icon: IconVideoNote, onPress: on.onVideoNote },
    { label: t("chats.attach.file"), Icon: IconFile, onPress: on.onFile },
    { label: t("chats.attach.contact"), Icon: IconUser, onPress: on.onContact },
    { label: t("chats.attach.location"), Icon: IconMapPin, onPress: on.onLocation },
  ].flatMap(({ onPress, ...entry }) => (onPress && !mediaOnly ? [{ ...entry, onPress }] : []));

  return (
    <MessageActionSheet
      visible={visible}
      onClose={onClose}
      items={closingFirst(onClose, [...media, ...others])}
    />
  );
}
