/*
 * Draws the top of a user's card, as a full photo when the avatar source gives a uri and otherwise
 * as a gradient with the avatar and action buttons. A mood, if there is one, wraps either hero in
 * an overlay, and an anchor function tells the overlay where to put it. For a photo that place
 * depends on the caption's height, which the hero reports back into state once it is laid out.
 */
import { useState } from "react";
import { t } from "../../foundation/i18n/translate";
import { fontSize, fontWeight, lineHeight, makeStyles, spacing, useTheme } from "../../foundation/theme";
import { Text, useWindowDimensions, View } from "../../foundation/trackedToolkit";
import { useSafeAreaInsets } from "../../platform/safeArea";
import { satelliteAtCorner } from "../../uikit/moods/badgeLayout";
import { moodKindOf } from "../../uikit/moods/kinds";
import { MoodHeroOverlay, type MoodHeroOverlayProps } from "../../uikit/moods/MoodHeroOverlay";
import { useShownMood } from "../../uikit/moods/useShownMood";
import {
  Avatar,
  GradientHero,
  IconButton,
  IconCall,
  IconChat,
  IconVideo,
  PhotoHero,
  useAvatarSource,
} from "../../uikit/UiKit";
import { handleOf } from "../contacts/personCards";
import { HeroAction } from "./HeroAction";
import type { Profile } from "./useProfile";

/**
 * The avatar, the overlay and the corner anchor all take this size; if one differed, the mood
 * would leave the avatar's corner.
 */
const AVATAR_SIZE = 96;
const WRITE_BUTTON_SIZE = 56;
/** A name and a user name, until the caption has been measured. */
const ASSUMED_CAPTION_HEIGHT = 64;

/** What is absent is not offered. */
interface ProfileHeaderProps {
  profile: Profile;
  onWrite?(): void;
  /**
   * True asks for a video call, false for an audio call.
   */
  onCall?(video: boolean): void;
}

type Anchor = MoodHeroOverlayProps["anchor"];

/**
 * The corner is worked out relative to the avatar and then moved to where the avatar lies in the
 * hero: centred across, avatarTop down. In a box 390 wide the shift to the right is (390 - 96) / 2
 * = 147.
 */
function onAvatarCorner(avatarTop: number): Anchor {
  return (box, layout) => {
    const { left, top } = satelliteAtCorner(layout, layout);
    return { left: left + (box.width - AVATAR_SIZE) / 2, top: top + avatarTop };
  };
}

/**
 * Counts up from the bottom edge: margin, caption, gap, then the satellite's own height, since top
 * names its upper edge. A box 400 high with a caption of 64 and a satellite of 40 gives 296, less
 * the two spacings.
 */
function aboveCaption(captionHeight: number): Anchor {
  return (box, { satellite }) => ({
    left: spacing.lg,
    top: box.height - spacing.lg - captionHeight - spacing.sm - satellite.size,
  });
}

export function ProfileHeader({ profile, onWrite, onCall }: ProfileHeaderProps) {
  const { userId, name } = profile;
  const styles = useStyles();
  const insets = useSafeAreaInsets();
  const photo = useAvatarSource(userId, profile.avatarId, useWindowDimensions().width);
  const { mood } = useShownMood(userId, profile.mood);
  // Starts from an assumed height, so that the mood has a place on the first render; the photo
  // hero's measurement then replaces it.
  const [captionHeight, setCaptionHeight] = useState(ASSUMED_CAPTION_HEIGHT);

  // The note needs a kind that is known here, while the overlay needs only a mood. A mood of
  // another kind is therefore shown without a note.
  const moodKind = moodKindOf(mood?.kind);
  const note = moodKind ? t(moodKind.labelKey) : undefined;
  const hero = photo.uri ? (
    <PhotoHero
      uri={photo.uri}
      onError={photo.onError}
      title={name}
      subtitle={handleOf(profile)}
      note={note}
      action={onWrite && <WriteButton onPress={onWrite} />}
      onCaptionHeight={setCaptionHeight}
    />
  ) : (
    <PlainHero profile={profile} note={note} onWrite={onWrite} onCall={onCall} />
  );
  // Must choose by the same uri as the hero above, as each anchor fits only one layout. The second
  // one relies on the plain hero placing its avatar spacing.lg below the safe area.
  const anchor = photo.uri ? aboveCaption(captionHeight) : onAvatarCorner(insets.top + spacing.lg);

  return (
    <View style={photo.uri && onWrite ? styles.roomForButton : undefined}>
      {mood ? (
        <MoodHeroOverlay userId={userId} name={name} mood={mood} avatarSize={AVATAR_SIZE} anchor={anchor}>
          {hero}
        </MoodHeroOverlay>
      ) : (
        hero
      )}
    </View>
  );
}

/**
 * The handle, the note and the row of actions are left out when empty, so that none of them leaves
 * a gap. The two call buttons share one handler and differ only in the flag they pass.
 */
function PlainHero({ profile, note, onWrite, onCall }: ProfileHeaderProps & { note?: string }) {
  const { onHero, onHeroMuted } = useTheme().colors;
  const styles = useStyles();
  const handle = handleOf(profile);
  return (
    <GradientHero>
      <Avatar
        name={profile.name}
        userId={profile.userId}
        avatarId={profile.avatarId}
        size={AVATAR_SIZE}
        ringColor={onHeroMuted}
      />
      <Text accessibilityRole="header" numberOfLines={2} style={styles.name}>
        {profile.name}
      </Text>
      {handle ? <Text style={styles.line}>{handle}</Text> : null}
      {note ? <Text style={styles.line}>{note}</Text> : null}
      {(onWrite || onCall) && (
        <View style={styles.actions}>
          {onWrite && (
            <HeroAction label={t("userCard.message")} onPress={onWrite}>
              <IconChat color={onHero} size={22} />
            </HeroAction>
          )}
          {onCall && (
            <>
              <HeroAction label={t("call.audioCall")} onPress={() => onCall(false)}>
                <IconCall color={onHero} size={22} />
              </HeroAction>
              <HeroAction label={t("call.videoCall")} onPress={() => onCall(true)}>
                <IconVideo color={onHero} size={22} />
              </HeroAction>
            </>
          )}
        </View>
      )}
    </GradientHero>
  );
}

function WriteButton({ onPress }: { onPress(): void }) {
  const { colors } = useTheme();
  return (
    <IconButton
      round
      tone="brand"
      size={WRITE_BUTTON_SIZE}
      accessibilityLabel={t("userCard.message")}
      onPress={onPress}
    >
      <IconChat color={colors.onAccent} size={24} />
    </IconButton>
  );
}

/**
 * roomForButton adds 56 / 2 = 28 below the hero, half the write button, and is applied only when a
 * photo and a write handler are both present.
 */
const useStyles = makeStyles(({ colors }) => ({
  roomForButton: { marginBottom: WRITE_BUTTON_SIZE / 2 },
  name: {
    marginTop: spacing.md,
    color: colors.onHero,
    fontSize: fontSize.lg,
    lineHeight: lineHeight.lg,
    fontWeight: fontWeight.bold,
    textAlign: "center",
  },
  line: {
    maxWidth: "100%",
    color: colors.onHeroMuted,
    fontSize: fontSize.md,
    lineHeight: lineHeight.md,
    textAlign: "center",
  },
  actions: { marginTop: spacing.lg, flexDirection: "row", gap: spacing.sm },
}));
