/*
 * Shows the user's own moods on the profile and leads through adding one. A single `step` decides
 * which sheet is open, and it carries the chosen kind from the picker to the source sheet and on
 * to the recorder. A picture leaves this flow for the crop screen, which does its own saving,
 * while a recorded clip is uploaded from here. Both ways end in the moods store, from which the
 * slots are drawn.
 */
import { useEffect, useState } from "react";
import { alertError } from "../../foundation/errors/alertFailure";
import { t } from "../../foundation/i18n/translate";
import { requestCameraPermission } from "../../media/permissions";
import { discardVideoNoteFile } from "../../media/videoNote/videoNoteFiles";
import { useMainNavigation } from "../../routes/routes";
import { currentStay } from "../../session/account/stay";
import { useAppConfigStore } from "../../session/config/appConfigStore";
import { lazyComponent } from "../../uikit/lazy/lazyComponent";
import { Panel } from "../../uikit/UiKit";
import { pickAvatarPhoto } from "../avatar/pickAvatarPhoto";
import { alertMoodFailure } from "./alertMoodFailure";
import { MoodHintCard } from "./hint/MoodHintCard";
import { MoodAddSheet } from "./MoodAddSheet";
import { MoodKindPicker } from "./MoodKindPicker";
import { confirmMoodDeletion, loadMoods } from "./moodActions";
import { useMoodPhotosStore } from "./moodPhotosStore";
import { OwnMoodSlots } from "./OwnMoodSlots";
import { uploadMoodPhoto } from "./uploadMoodPhoto";

/**
 * The recorder's module is imported on demand and not together with this screen.
 */
const VideoNoteRecorder = lazyComponent(
  async () => (await import("../../media/videoNote/VideoNoteRecorder")).VideoNoteRecorder,
  (props) => props.onClose(),
);

/** The way to a new mood: its kind, then its source, then the camera or the crop screen. */
type Step = { at: "kind" } | { at: "source" | "recorder"; kind: string };

export function MoodSection({ userId }: { userId: string }) {
  // The switch is read outside `Moods`, so that with the feature off its hooks do not run and no
  // moods are loaded.
  const isEnabled = useAppConfigStore(({ config }) => config.features.moodPhotos);
  return isEnabled ? <Moods userId={userId} /> : null;
}

function Moods({ userId }: { userId: string }) {
  const { navigate } = useMainNavigation();
  const { loaded, photos, maxSlots } = useMoodPhotosStore();
  // Undefined while no sheet is open. As there is one step at a time, two sheets can't be asked
  // for together.
  const [step, setStep] = useState<Step>();
  const [isUploading, setUploading] = useState(false);
  useEffect(loadMoods, []);

  const close = () => setStep(undefined);

  // The kind comes as an argument, so it is still known after the wait for the permission, even if
  // the step has changed meanwhile.
  async function openRecorder(kind: string): Promise<void> {
    if (await requestCameraPermission()) setStep({ at: "recorder", kind });
    else alertError(t("videoNote.permissionDenied"));
  }

  async function pickPhoto(moodKind: string): Promise<void> {
    // Null needs no message here: the picker has already shown one, or the user gave up.
    const uri = await pickAvatarPhoto("library");
    if (uri) navigate("AvatarEdit", { uri, target: "mood", moodKind });
  }

  /** The recorder closes at once, and the upload goes on behind the busy slot. */
  function handOffRecorded(path: string, kind: string): void {
    // A plain `then` is enough to free the slot, because the upload turns its failures into an
    // alert. The slot stays busy until the recorded file has been discarded too.
    setUploading(true);
    void uploadRecorded(path, kind).then(() => setUploading(false));
  }

  // Left out until the moods have loaded, so that the caption does not show a count that is not
  // known yet.
  const count = loaded ? ` · ${t("mood.count", { n: photos.length, max: maxSlots })}` : "";
  return (
    <Panel caption={t("mood.title") + count}>
      <OwnMoodSlots
        userId={userId}
        uploading={isUploading}
        onAdd={() => setStep({ at: "kind" })}
        onDelete={confirmMoodDeletion}
      />
      <MoodKindPicker
        visible={step?.at === "kind"}
        onClose={close}
        onPick={(kind) => setStep({ at: "source", kind })}
      />
      {step?.at === "source" && (
        <MoodAddSheet
          visible
          onClose={close}
          onRecord={() => openRecorder(step.kind)}
          onPickPhoto={() => pickPhoto(step.kind)}
        />
      )}
      {step?.at === "recorder" && (
        <VideoNoteRecorder
          visible
          mode="mood"
          moodKind={step.kind}
          moodHint={<MoodHintCard kind={step.kind} />}
          onClose={close}
          onSend={({ path }) => handOffRecorded(path, step.kind)}
        />
      )}
    </Panel>
  );
}

/** Never rejects. */
async function uploadRecorded(path: string, kind: string): Promise<void> {
  try {
    // The stay is read before the upload starts, since `currentStay()` is evaluated ahead of the
    // argument. The moods reach the store only if that stay lets the result through.
    const moods = await currentStay().within(uploadMoodPhoto({ kind: "video", path }, kind));
    useMoodPhotosStore.getState().apply(moods);
  } catch (error) {
    console.warn("[mood] загрузка не удалась:", error);
    alertMoodFailure(error, t("mood.uploadFailed"));
  } finally {
    // Runs after success and failure alike, so a failed clip is not kept for another try.
    await discardVideoNoteFile(path);
  }
}
