import type { MoodRef } from "../../chatdata/directory/mood";
import { t } from "../../foundation/i18n/translate";
import { Animated, Image, Pressable, StyleSheet, View } from "../../foundation/trackedToolkit";
import { VideoView } from "../../platform/videoView";
import { useAvatarSource } from "../avatars/useAvatarSource";
import { useMoodVideo } from "./useMoodVideo";

/**
 * The full-size picture is loaded however small the view is, because the user has opened the mood to look at
 * it.
 */
const FULL_PICTURE_POINTS = Number.POSITIVE_INFINITY;

export interface MoodHeroMediaProps {
  userId: string;
  mood: MoodRef;
  size: number;
  height?: number;
  square?: boolean;
  /** False stops the video, hides it and winds it back. */
  active?: boolean;
  /** One play of the video has ended and faded out. */
  onPlaybackEnd?(): void;
}

/** A mood's photo and, where the device allows it, its muted video on top. */
export function MoodHeroMedia({
  userId,
  mood,
  size,
  height = size,
  square = false,
  active = true,
  onPlaybackEnd,
}: MoodHeroMediaProps) {
  const photo = useAvatarSource(userId, mood.id, FULL_PICTURE_POINTS);
  const video = useMoodVideo(userId, mood, active, onPlaybackEnd);

  return (
    <View style={{ width: size, height, borderRadius: square ? 0 : size / 2, overflow: "hidden" }}>
      {photo.uri && (
        <Image source={{ uri: photo.uri }} style={StyleSheet.absoluteFill} onError={photo.onError} />
      )}
      {video.file && (
        <Animated.View style={[StyleSheet.absoluteFill, styles.untouchable, video.layerStyle]}>
          <VideoView
            key={video.file}
            source={video.file}
            muted
            resizeMode="cover"
            style={StyleSheet.absoluteFill}
            {...video.playerProps}
          />
        </Animated.View>
      )}
      {video.playable && (
        <Pressable
          style={StyleSheet.absoluteFill}
          accessibilityLabel={t("mood.showMood")}
          onPress={video.replay}
        />
      )}
    </View>
  );
}

const styles = StyleSheet.create({ untouchable: { pointerEvents: "none" } });
