/*
 * Lets the user frame a picked photo under a round window and saves the result as an avatar. The
 * photo's size and the stage's size are both needed before the crop stage is mounted; until then a
 * spinner or a load error takes its place. Saving asks the stage for its current framing through a
 * ref and passes it on with the route's parameters. The picked file must outlast a running save,
 * so the latest save is kept in a ref that the cleanup waits for.
 */
import { useEffect, useRef, useState } from "react";
import { alertError, alertFailure } from "../../foundation/errors/alertFailure";
import { errorMessageOf } from "../../foundation/errors/errorMessage";
import { t } from "../../foundation/i18n/translate";
import { fontSize, spacing } from "../../foundation/theme";
import { ActivityIndicator, Alert, StyleSheet, Text, View } from "../../foundation/trackedToolkit";
import { discardPickedCopy } from "../../media/unsentFiles";
import { measureImage } from "../../platform/images";
import { useSafeAreaInsets } from "../../platform/safeArea";
import { closeScreen, useMainNavigation, useRouteParams } from "../../routes/routes";
import { whileBusy } from "../../uikit/forms/busyFlag";
import { PAGE_COLUMN } from "../../uikit/frames/pageColumn";
import { useLayoutSize } from "../../uikit/heroes/useLayoutSize";
import { PrimaryButton, SecondaryButton } from "../../uikit/UiKit";
import { CropStage, type CropStageHandle } from "./CropStage";
import type { ImageSize } from "./cropGeometry";
import { saveAvatar } from "./saveAvatar";

export function AvatarEditScreen() {
  const params = useRouteParams<"AvatarEdit">();
  const navigation = useMainNavigation();
  const { bottom } = useSafeAreaInsets();
  const { width, height, onLayout } = useLayoutSize();
  const { image, hasFailed } = useImageSize(params.uri);
  const stage = useRef<CropStageHandle>(null);
  const lastSave = usePickedCopy(params.uri);
  const [isSaving, setSaving] = useState(false);
  // CropStage computes its scale from both sizes, and a layout not yet measured would give it a
  // window of zero diameter.
  const isReady = image !== undefined && width > 0 && height > 0;

  async function save(): Promise<void> {
    const framing = stage.current?.framing();
    // The handle exists only while the stage is mounted; without it there is nothing to cut, and
    // the save ends quietly.
    if (!framing) return;
    const saving = saveAvatar(params, framing);
    // Stored before the await, so if the screen closes during the save, the cleanup finds this
    // promise and waits for it before deleting the file.
    lastSave.current = saving;
    const outcome = await saving;
    if (outcome === "tooLarge")
      Alert.alert(t("profile.avatarTooLargeTitle"), t("profile.avatarTooLargeText"));
    // Only "saved" closes the screen. After "tooLarge" it stays open under the alert, and so it
    // does for other outcomes, with the framing kept.
    if (outcome === "saved") closeScreen(navigation);
  }

  function reportFailure(error: unknown): void {
    console.warn("[avatar] не удалось сохранить аватар:", errorMessageOf(error));
    // For a mood the error itself is passed to the alert; for other targets the user sees only the
    // fixed text, and the cause goes to the console.
    if (params.target === "mood") alertFailure(error, t("profile.avatarSaveFailed"));
    else alertError(t("profile.avatarSaveFailed"));
  }

  return (
    <View style={styles.screen}>
      <View testID="crop-stage" style={styles.stage} onLayout={onLayout}>
        {isReady && <CropStage ref={stage} uri={params.uri} image={image} width={width} height={height} />}
        {hasFailed && <Text style={styles.failure}>{t("profile.avatarLoadFailed")}</Text>}
        {!image && !hasFailed && <ActivityIndicator size="large" color="#fff" />}
      </View>
      <View style={[styles.buttons, { paddingBottom: bottom + spacing.lg }]}>
        <View style={styles.button}>
          <SecondaryButton
            variant="ghost"
            title={t("common.cancel")}
            disabled={isSaving}
            onPress={() => closeScreen(navigation)}
          />
        </View>
        <View style={styles.button}>
          <PrimaryButton
            title={t("common.save")}
            disabled={!isReady}
            loading={isSaving}
            onPress={() => whileBusy(setSaving, save, reportFailure)}
          />
        </View>
      </View>
      {isSaving && (
        <ActivityIndicator size="large" color="#fff" style={[StyleSheet.absoluteFill, styles.veil]} />
      )}
    </View>
  );
}

/** Deletes the picker's copy when the screen closes, or at the end of a save that goes on without it. */
function usePickedCopy(uri: string) {
  // The cleanup reads this ref when it runs, not when the effect is set up, so it sees the last
  // save started. With no save the value is undefined, which allSettled treats as settled, and the
  // file is discarded right away. A failed save is waited for in the same way, since allSettled
  // does not reject.
  const lastSave = useRef<Promise<unknown>>(undefined);
  useEffect(
    () => () => void Promise.allSettled([lastSave.current]).then(() => discardPickedCopy(uri)),
    [uri],
  );
  return lastSave;
}

function useImageSize(uri: string): { image?: ImageSize; hasFailed?: true } {
  const [read, setRead] = useState<{ uri: string; image?: ImageSize; hasFailed?: true }>();
  useEffect(() => {
    // Cleared by the cleanup, so a measurement that ends after the uri changed or the screen
    // closed sets no state.
    let isWanted = true;
    measureImage(uri).then(
      ({ width, height }) => isWanted && setRead({ uri, image: { w: width, h: height } }),
      () => isWanted && setRead({ uri, hasFailed: true }),
    );
    return () => {
      isWanted = false;
    };
  }, [uri]);
  // The result carries the uri it belongs to. In the first render after a change the old result is
  // still in state, and this check gives {} instead, which the screen shows as loading.
  return read?.uri === uri ? read : {};
}

const styles = StyleSheet.create({
  screen: { flex: 1, backgroundColor: "#000" },
  stage: { flex: 1, alignItems: "center", justifyContent: "center", overflow: "hidden" },
  failure: { padding: spacing.xl, color: "#fff", fontSize: fontSize.md, textAlign: "center" },
  buttons: { ...PAGE_COLUMN, flexDirection: "row", gap: spacing.md, padding: spacing.lg },
  button: { flex: 1 },
  veil: { backgroundColor: "rgba(0,0,0,0.55)" },
});
