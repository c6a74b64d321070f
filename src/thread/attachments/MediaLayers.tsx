import { useCallStore } from "../../calls/state/callStore";
import type { MessageRef } from "../../chatdata/model/message";
import type { ContactCard } from "../../content/envelope/payloads";
import { useStore } from "../../platform/store";
import { isRouteAvailable, useMainNavigation } from "../../routes/routes";
import { useAppConfigStore } from "../../session/config/appConfigStore";
import { useOpenUser } from "../conversation/useOpenUser";
import type { Thread } from "../conversation/useThread";
import { useOverlay } from "../frame/overlayStore";
import { threadPorts } from "../ports";
import type { JumpToAddress } from "../reading/jumper";
import { hasRecipients } from "../sending/outbox";
import { openLocationPicker, sendContactCard } from "../sending/sendCards";
import { useRecordingSignal } from "../sending/typingSignals";
import { applyPhotoEdit } from "./editAttachments";
import type { PhotoEditResult, ThreadMedia } from "./mediaPort";
import { mayRecordVideoNote, pickFile, pickFromCamera, pickFromGallery } from "./pickAttachments";
import { sendFile, sendVideoNote } from "./sendMedia";

interface LayerProps {
  thread: Thread;
  media: ThreadMedia;
}

/** The sheets and full-screen layers by which media are picked, recorded, edited and looked at. */
export function MediaLayers({ thread, onJump }: { thread: Thread; onJump: JumpToAddress }) {
  const { media } = threadPorts;
  if (!media) return null;
  return (
    <>
      <Attach thread={thread} media={media} />
      <EditPhoto thread={thread} media={media} />
      <RecordVideoNote thread={thread} media={media} />
      <PickContact thread={thread} media={media} />
      <Gallery thread={thread} media={media} onJump={onJump} />
    </>
  );
}

function Attach({ thread, media: { queue, sources, views } }: LayerProps) {
  const navigation = useMainNavigation();
  const { visible, close } = useOverlay(thread.overlays, "attach");
  const mediaOnly = useStore(thread.draft, (draft) => draft.attachments.length > 0);
  const hasMaps = useAppConfigStore(({ config }) => config.features.location && config.mapStyleUrl !== "");
  const inCall = useCallStore((state) => state.activeCall !== null);
  const { attach } = thread.draft.getState();
  const { open } = thread.overlays.getState();

  async function pickAndSendFile() {
    const file = hasRecipients(thread.meta) && (await pickFile(sources));
    if (file) await sendFile({ ...thread, queue }, file);
  }

  async function openRecorder() {
    if (await mayRecordVideoNote(sources, inCall)) open("videoNote");
  }

  return (
    <views.AttachSheet
      visible={visible}
      onClose={close}
      mediaOnly={mediaOnly}
      onGallery={() => void pickFromGallery(sources).then(attach)}
      onCameraPhoto={() => void pickFromCamera(sources, "photo").then(attach)}
      onCameraVideo={() => void pickFromCamera(sources, "video").then(attach)}
      onFile={() => void pickAndSendFile()}
      onContact={() => open("contactPick")}
      onVideoNote={sources.isVideoNoteSupported() ? () => void openRecorder() : undefined}
      onLocation={
        hasMaps && isRouteAvailable("LocationPicker")
          ? () => void openLocationPicker(thread, navigation)
          : undefined
      }
    />
  );
}

function EditPhoto({ thread, media: { queue, views } }: LayerProps) {
  const { visible, subject: photo, close, closing } = useOverlay(thread.overlays, "photoEditor");
  if (!visible || !photo) return null;
  const apply = closing((result: PhotoEditResult) => applyPhotoEdit({ ...thread, queue }, photo, result));
  return <views.PhotoEditor target={photo} onDone={apply} onCancel={close} />;
}

function RecordVideoNote({ thread, media: { queue, views } }: LayerProps) {
  const { visible, close } = useOverlay(thread.overlays, "videoNote");
  const signalRecording = useRecordingSignal(thread.meta.id, "recordVideoNote");
  return (
    <views.VideoNoteRecorder
      visible={visible}
      onClose={close}
      onSend={(recording) => void sendVideoNote({ ...thread, queue }, recording)}
      onRecordingChange={signalRecording}
    />
  );
}

function PickContact({ thread, media: { views } }: LayerProps) {
  const { visible, close, closing } = useOverlay(thread.overlays, "contactPick");
  const send = closing((contact: ContactCard) => sendContactCard(thread, contact));
  return <views.ContactPickSheet visible={visible} onClose={close} onPick={send} />;
}

function Gallery({ thread, media: { views }, onJump }: LayerProps & { onJump: JumpToAddress }) {
  const navigation = useMainNavigation();
  const openUser = useOpenUser();
  const { visible, subject: start, close } = useOverlay(thread.overlays, "gallery");

  function forward({ senderId, msgId }: MessageRef) {
    navigation.navigate("ForwardPicker", {
      sourceConversationId: thread.meta.id,
      addresses: [{ senderId, msgId }],
    });
  }

  return (
    <views.MediaGallery
      conversationId={thread.meta.id}
      chatTitle={thread.title}
      start={visible ? start : undefined}
      readOnly={thread.readOnly}
      onClose={close}
      onReply={thread.draft.getState().startReply}
      onForward={isRouteAvailable("ForwardPicker") ? forward : undefined}
      onShowInChat={(message) => void onJump(message)}
      onMentionPress={openUser}
    />
  );
}
