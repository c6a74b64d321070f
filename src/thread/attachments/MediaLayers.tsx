/*
 * Mounts the layers for attaching, photo editing, video notes, contacts and the gallery, each
 * bound to its own overlay of the thread. The attach sheet is the hub: it starts a picker directly
 * or opens the overlay of another layer. Picked photos and videos go into the thread's draft,
 * whereas files, contacts, places and video notes go to their send functions. The layers share no
 * state of their own; everything passes through the thread's overlays and draft.
 */
import { useCallStore } from "../../calls/state/callStore";
import type { MessageRef } from "../../chatdata/model/message";
import type { ContactCard } from "../../content/envelope/payloads";
import type { PhotoEditResult } from "../../media/editor/photoEdit";
import { isVideoNoteSupported } from "../../media/videoNote/videoNoteFiles";
import type { OnChosen } from "../../platform/mediaPicker";
import { useStore } from "../../platform/store";
import { MediaGallery } from "../../rendering/gallery/MediaGallery";
import { useMainNavigation } from "../../routes/routes";
import { useAppConfigStore } from "../../session/config/appConfigStore";
import { lazyComponent } from "../../uikit/lazy/lazyComponent";
import type { PendingAttachment } from "../composer/pendingAttachment";
import { ContactPickSheet } from "../contactPick/ContactPickSheet";
import { useOpenUser } from "../conversation/useOpenUser";
import type { Thread } from "../conversation/useThread";
import { useOverlay } from "../frame/overlayStore";
import type { JumpToAddress } from "../reading/jumper";
import { openLocationPicker, sendContactCard } from "../sending/sendCards";
import { useRecordingSignal } from "../sending/typingSignals";
import { AttachSheet } from "./AttachSheet";
import { applyPhotoEdit } from "./editAttachments";
import { mayRecordVideoNote, pickFile, pickFromCamera, pickFromGallery } from "./pickAttachments";
import { sendVideoNote } from "./sendMedia";
import { attachPicked, sendPickedFile } from "./sendPicked";

/**
 * The dynamic import puts off loading the recorder's module. The second function has only the
 * layer's props to work with, and through them it can close the overlay.
 */
const VideoNoteRecorder = lazyComponent(
  async () => (await import("../../media/videoNote/VideoNoteRecorder")).VideoNoteRecorder,
  (props) => props.onClose(),
);

interface LayerProps {
  thread: Thread;
}

/** The sheets and full-screen layers by which media are picked, recorded, edited and looked at. */
export function MediaLayers({ thread, onJump }: { thread: Thread; onJump: JumpToAddress }) {
  return (
    <>
      <Attach thread={thread} />
      <EditPhoto thread={thread} />
      <RecordVideoNote thread={thread} />
      <PickContact thread={thread} />
      <Gallery thread={thread} onJump={onJump} />
    </>
  );
}

function Attach({ thread }: LayerProps) {
  const navigation = useMainNavigation();
  const { visible, close } = useOverlay(thread.overlays, "attach");
  // Files still being copied count as well as those already attached, so the sheet is restricted
  // from the moment a pick is under way.
  const mediaOnly = useStore(thread.draft, (draft) => draft.attachments.length + draft.arriving > 0);
  const hasMaps = useAppConfigStore(({ config }) => config.features.location && config.mapStyleUrl !== "");
  const inCall = useCallStore((state) => state.activeCall !== null);
  const { open } = thread.overlays.getState();

  // The pickers differ only in their source. `attachPicked` runs the one it is given and hands it
  // the `onChosen` callback, which is why the camera calls below are wrapped to fit this shape.
  const attachFrom = (pick: (onChosen: OnChosen) => Promise<PendingAttachment[]>) =>
    void attachPicked(thread.draft, pick);

  // The check is asynchronous and is told whether a call is active, so the recorder's overlay
  // opens only after it has said yes.
  async function openRecorder() {
    if (await mayRecordVideoNote(inCall)) open("videoNote");
  }

  return (
    <AttachSheet
      visible={visible}
      onClose={close}
      mediaOnly={mediaOnly}
      onGallery={() => attachFrom(pickFromGallery)}
      onCameraPhoto={() => attachFrom((onChosen) => pickFromCamera("photo", onChosen))}
      onCameraVideo={() => attachFrom((onChosen) => pickFromCamera("video", onChosen))}
      onFile={() => void sendPickedFile(thread, pickFile)}
      onContact={() => open("contactPick")}
      onVideoNote={isVideoNoteSupported() ? () => void openRecorder() : undefined}
      onLocation={hasMaps ? () => void openLocationPicker(thread, navigation) : undefined}
    />
  );
}

const PhotoEditor = lazyComponent(
  async () => (await import("../../media/editor/PhotoEditor")).PhotoEditor,
  (props) => props.onCancel(),
);

function EditPhoto({ thread }: LayerProps) {
  const { visible, subject: photo, close, closing } = useOverlay(thread.overlays, "photoEditor");
  // The editor gets no `visible` prop and cannot work without a photo, so it is mounted only while
  // both are there.
  if (!visible || !photo) return null;
  // `photo` is the attachment as it was when the editor opened. The draft may have changed
  // meanwhile, and `applyPhotoEdit` has to cope with a photo that is no longer in it.
  const apply = closing((result: PhotoEditResult) => applyPhotoEdit(thread, photo, result));
  return <PhotoEditor target={photo} onDone={apply} onCancel={close} />;
}

function RecordVideoNote({ thread }: LayerProps) {
  const { visible, close } = useOverlay(thread.overlays, "videoNote");
  // Stands before the early return because a hook must run on every render, also while the
  // recorder is hidden.
  const signalRecording = useRecordingSignal(thread.meta.id, "recordVideoNote");
  if (!visible) return null;
  return (
    <VideoNoteRecorder
      visible={visible}
      onClose={close}
      onSend={(clip) => sendVideoNote(thread, clip)}
      onRecordingChange={signalRecording}
    />
  );
}

function PickContact({ thread }: LayerProps) {
  const { visible, close, closing } = useOverlay(thread.overlays, "contactPick");
  // This overlay has no subject, so the sheet needs no null check and stays mounted. The chosen
  // card is sent at once and does not wait in the draft.
  const send = closing((contact: ContactCard) => sendContactCard(thread, contact));
  return <ContactPickSheet visible={visible} onClose={close} onPick={send} />;
}

function Gallery({ thread, onJump }: LayerProps & { onJump: JumpToAddress }) {
  const navigation = useMainNavigation();
  const openUser = useOpenUser();
  const { visible, subject: start, close } = useOverlay(thread.overlays, "gallery");

  // Opens the same picker as the forward selection does, with a list of one address. The item is
  // reduced to its two address fields before it becomes a route parameter.
  function forward({ senderId, msgId }: MessageRef) {
    navigation.navigate("ForwardPicker", {
      sourceConversationId: thread.meta.id,
      addresses: [{ senderId, msgId }],
    });
  }

  // The gallery has no `visible` prop: an undefined `start` is what tells it that nothing is to be
  // shown, so a subject is withheld while the overlay is not visible.
  return (
    <MediaGallery
      conversationId={thread.meta.id}
      chatTitle={thread.title}
      start={visible ? start : undefined}
      readOnly={thread.readOnly}
      onClose={close}
      onReply={thread.draft.getState().startReply}
      onForward={forward}
      onShowInChat={(message) => void onJump(message)}
      onMentionPress={openUser}
    />
  );
}
