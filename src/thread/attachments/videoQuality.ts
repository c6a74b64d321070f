/*
 * Settles whether a set of videos is compressed or sent as it is, with one answer for the whole
 * set. The limits from the store come first, then the size of each file, and the dialog opens only
 * if both leave a real choice.
 */
import { diagLog } from "../../foundation/diagnostics/diagLog";
import { t } from "../../foundation/i18n/translate";
import { Alert } from "../../foundation/trackedToolkit";
import { pickVideoTranscodeParams, videoLimitsFromStore } from "../../media/prepare/video";
import { stat } from "../../platform/files";

export type VideoTranscodeChoice = "compress" | "original" | "cancel";

/** Asks only when the account may send originals and compression would change something. */
export async function decideVideoTranscode(
  videos: readonly { srcPath: string; durationMs?: number }[],
): Promise<VideoTranscodeChoice> {
  const limits = videoLimitsFromStore();
  if (!limits?.videoAllowOriginal) return "compress";
  const measured = await Promise.all(
    videos.map(async ({ srcPath, durationMs }) => ({ sizeBytes: await sizeOf(srcPath), durationMs })),
  );
  // If no video would be changed, both answers come to the same, so nobody is asked. An empty list
  // also ends here.
  if (measured.every((video) => pickVideoTranscodeParams(limits, video).kind === "original"))
    return "compress";

  diagLog("media", "диалог качества показан (Premium)");
  const choice = await askForQuality();
  diagLog("media", `диалог качества: choice=${choice}`);
  return choice;
}

async function sizeOf(path: string): Promise<number> {
  try {
    return (await stat(path)).size;
  } catch (error) {
    console.warn("[chat] stat видео не удался, сжимаю вслепую:", error);
    // An unknown size counts as a huge one, and one unreadable file does not reject the whole
    // Promise.all.
    return Number.MAX_SAFE_INTEGER;
  }
}

function askForQuality(): Promise<VideoTranscodeChoice> {
  return new Promise((choose) => {
    // The button and a dismissal share this. A promise settles once, so a second call changes
    // nothing.
    const cancel = () => choose("cancel");
    Alert.alert(
      t("chats.media.videoQuality.title"),
      undefined,
      [
        { text: t("chats.media.videoQuality.compress"), onPress: () => choose("compress") },
        { text: t("chats.media.videoQuality.original"), onPress: () => choose("original") },
        { text: t("common.cancel"), style: "cancel", onPress: cancel },
      ],
      { cancelable: true, onDismiss: cancel },
    );
  });
}
