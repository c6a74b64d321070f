/*
 * Draws the top of the profile: a round photo, the name with a status line, and a row of action
 * tiles. Tapping the photo grows it to cover the whole band and moves the name to the left edge
 * over it; a second tap reverses this. One animated value running from 0 to 1 drives the photo's
 * box, the monogram's size, the shade and the name's position, so they stay in step. The hero's
 * height is constant, and sizes that depend on the screen come from measured layout widths.
 */
import { useState } from "react";
import { t } from "../foundation/i18n/translate";
import { fontSize, fontWeight, lineHeight, makeStyles, radius, spacing, useTheme } from "../foundation/theme";
import {
  ActivityIndicator,
  Animated,
  Easing,
  Image,
  Pressable,
  StyleSheet,
  Text,
  View,
} from "../foundation/trackedToolkit";
import { useSafeAreaInsets } from "../platform/safeArea";
import { PhotoShade } from "../uikit/heroes/PhotoShade";
import { useLayoutSize } from "../uikit/heroes/useLayoutSize";
import { animateTo, between, useAnimatedValue } from "../uikit/motion/animate";
import {
  avatarColorOf,
  avatarInitials,
  GradientHero,
  IconCamera,
  type IconComponent,
  IconGear,
  IconPencil,
  useAvatarSource,
} from "../uikit/UiKit";

/**
 * These fields are gathered by the rest pattern in ProfileHero and spread into Photo, so a field
 * added here reaches Photo without further wiring.
 */
interface PhotoOwner {
  name: string;
  userId: string;
  avatarId: string | null;
}

interface ProfileHeroProps extends PhotoOwner {
  status: string;
  busy: boolean;
  onPhoto(): void;
  onEdit(): void;
  /**
   * The settings tile is drawn only when this is given; the remaining tiles then share the row's
   * width.
   */
  onSettings?(): void;
}

const PHOTO_SIDE = 104;
/**
 * Name line, gap and status line. The 2 must match the gap in the nameBlock style, or the offsets
 * below no longer fit the text.
 */
const NAME_HEIGHT = lineHeight.xl + 2 + lineHeight.sm;
const ACTIONS_HEIGHT = 76;
const NAME_TOP = PHOTO_SIDE + spacing.lg;
const HEIGHT = NAME_TOP + NAME_HEIGHT + spacing.xl + ACTIONS_HEIGHT;
/**
 * Works out to NAME_TOP + spacing.xl - spacing.md, so expanding shifts the name by the difference
 * of those two spacings and leaves spacing.md between it and the tiles.
 */
const EXPANDED_NAME_TOP = HEIGHT - ACTIONS_HEIGHT - spacing.md - NAME_HEIGHT;
/** The band's own padding, which the expanded photo covers. */
const EDGE = spacing.lg;
const EXPAND_MS = 260;
/** The hero's heights are fixed, so its texts may grow only a little. */
const MAX_TEXT_SCALE = 1.1;

export function ProfileHero({ status, busy, onPhoto, onEdit, onSettings, ...owner }: ProfileHeroProps) {
  const styles = useStyles();
  const { top } = useSafeAreaInsets();
  const { width, onLayout } = useLayoutSize();
  const [isExpanded, setExpanded] = useState(false);
  const progress = useAnimatedValue(0);

  // The state flips at once while the progress takes EXPAND_MS to follow. `isExpanded` still holds
  // the old value on the second line, which is why true there leads to 0.
  function toggle(): void {
    setExpanded(!isExpanded);
    animateTo(progress, isExpanded ? 0 : 1, EXPAND_MS, Easing.out(Easing.cubic)).start();
  }

  // Collapsed, the photo is a centred circle: with a width of 360 its left is (360 - 104) / 2 =
  // 128 and its radius 52. Expanded, it starts above the hero by the safe area plus EDGE, and its
  // height adds that and one more EDGE, so it ends EDGE below the hero. Until the width is
  // measured the photo is transparent, as it would otherwise show at a wrong place.
  const photoBox = {
    top: between(progress, 0, -(top + EDGE)),
    left: between(progress, Math.max(0, (width - PHOTO_SIDE) / 2), -EDGE),
    width: between(progress, PHOTO_SIDE, width + 2 * EDGE),
    height: between(progress, PHOTO_SIDE, HEIGHT + top + 2 * EDGE),
    borderRadius: between(progress, PHOTO_SIDE / 2, 0),
    opacity: width > 0 ? 1 : 0,
  };

  return (
    <GradientHero>
      <View style={styles.hero} onLayout={onLayout}>
        <Animated.View style={[styles.photo, photoBox]}>
          <Pressable
            accessibilityRole="button"
            accessibilityLabel={t(isExpanded ? "profile.collapsePhoto" : "profile.expandPhoto")}
            disabled={busy}
            onPress={toggle}
            style={StyleSheet.absoluteFill}
          >
            <Photo {...owner} progress={progress} />
            {busy && <ActivityIndicator color="#fff" style={[StyleSheet.absoluteFill, styles.busy]} />}
          </Pressable>
        </Animated.View>
        <NameBlock
          name={owner.name}
          status={status}
          room={width}
          isExpanded={isExpanded}
          progress={progress}
        />
        <View style={styles.actions}>
          <Tile Icon={IconCamera} label={t("profile.photo")} onPress={onPhoto} />
          <Tile Icon={IconPencil} label={t("profile.edit")} onPress={onEdit} />
          {onSettings && <Tile Icon={IconGear} label={t("profile.settings")} onPress={onSettings} />}
        </View>
      </View>
    </GradientHero>
  );
}

/**
 * Shows the image when there is a uri and the coloured initials when there is none. The image
 * fills its parent, so it follows the animated box without a size of its own, while the initials
 * need their font size animated. The shade fades in with the progress; its height is the distance
 * from the expanded name's top to the photo's lower edge, which lies EDGE below the hero.
 */
function Photo({ name, userId, avatarId, progress }: PhotoOwner & { progress: Animated.Value }) {
  const { colors } = useTheme();
  const styles = useStyles();
  // The collapsed side is passed here whether or not the photo is expanded.
  const { uri, onError } = useAvatarSource(userId, avatarId, PHOTO_SIDE);
  return (
    <>
      {uri ? (
        <Image
          source={{ uri, cache: "force-cache" }}
          resizeMode="cover"
          accessibilityLabel={name}
          onError={onError}
          style={StyleSheet.absoluteFill}
        />
      ) : (
        <View style={[styles.monogram, { backgroundColor: avatarColorOf(name, colors.avatars) }]}>
          <Animated.Text
            allowFontScaling={false}
            style={[styles.initials, { fontSize: between(progress, 40, 96) }]}
          >
            {avatarInitials(name)}
          </Animated.Text>
        </View>
      )}
      <Animated.View style={[StyleSheet.absoluteFill, { opacity: progress }]}>
        <PhotoShade height={EDGE + HEIGHT - EXPANDED_NAME_TOP} />
      </Animated.View>
    </>
  );
}

interface NameBlockProps {
  name: string;
  status: string;
  room: number;
  isExpanded: boolean;
  progress: Animated.Value;
}

/**
 * Slides the name and status from the centre to the left edge. `room` is the hero's width, while
 * the width measured here is that of the text block, which shrinks to its longer line.
 */
function NameBlock({ name, status, room, isExpanded, progress }: NameBlockProps) {
  const styles = useStyles();
  const { width, onLayout } = useLayoutSize();
  // Changes at once, not with the progress. It shows only on the shorter of the two lines, as the
  // block is no wider than the longer one.
  const align = { textAlign: isExpanded ? "left" : "center" } as const;
  // The parent centres the block, so moving it left by half the free room brings it to the edge:
  // room 360 and width 200 give -80. Math.max keeps a block wider than the room from moving right.
  const place = {
    top: between(progress, NAME_TOP, EXPANDED_NAME_TOP),
    transform: [{ translateX: between(progress, 0, -Math.max(0, (room - width) / 2)) }],
  };
  return (
    <Animated.View style={[styles.nameLine, place]}>
      <View style={styles.nameBlock} onLayout={onLayout}>
        <Text
          accessibilityRole="header"
          numberOfLines={1}
          maxFontSizeMultiplier={1}
          style={[styles.name, align]}
        >
          {name}
        </Text>
        <Text numberOfLines={1} maxFontSizeMultiplier={MAX_TEXT_SCALE} style={[styles.status, align]}>
          {status}
        </Text>
      </View>
    </Animated.View>
  );
}

function Tile({ Icon, label, onPress }: { Icon: IconComponent; label: string; onPress(): void }) {
  const { colors } = useTheme();
  const styles = useStyles();
  return (
    <Pressable
      accessibilityRole="button"
      onPress={onPress}
      style={({ pressed }) => [styles.tile, pressed && styles.pressed]}
    >
      <Icon color={colors.onHero} size={22} />
      <Text numberOfLines={2} maxFontSizeMultiplier={MAX_TEXT_SCALE} style={styles.tileLabel}>
        {label}
      </Text>
    </Pressable>
  );
}

/**
 * In the hero only the action row is in the normal flow, so flex-end puts it at the bottom; the
 * photo and the name are placed absolutely. The name line takes no touches, so a tap on it reaches
 * the expanded photo beneath.
 */
const useStyles = makeStyles(({ colors }) => ({
  hero: { alignSelf: "stretch", height: HEIGHT, justifyContent: "flex-end", pointerEvents: "box-none" },
  photo: { position: "absolute", overflow: "hidden" },
  monogram: { flex: 1, alignItems: "center", justifyContent: "center" },
  initials: { color: colors.onAccent, fontWeight: fontWeight.semibold },
  busy: { backgroundColor: "rgba(0,0,0,0.45)" },
  nameLine: { position: "absolute", left: 0, right: 0, alignItems: "center", pointerEvents: "none" },
  nameBlock: { maxWidth: "100%", gap: 2 },
  name: {
    color: colors.onHero,
    fontSize: fontSize.xl,
    lineHeight: lineHeight.xl,
    fontWeight: fontWeight.bold,
  },
  status: { color: colors.onHeroMuted, fontSize: fontSize.sm, lineHeight: lineHeight.sm },
  actions: { height: ACTIONS_HEIGHT, flexDirection: "row", gap: spacing.md },
  tile: {
    flex: 1,
    alignItems: "center",
    justifyContent: "center",
    gap: spacing.xs,
    paddingHorizontal: spacing.xs,
    borderRadius: radius.lg,
    backgroundColor: colors.heroTile,
  },
  pressed: { opacity: 0.7 },
  tileLabel: {
    color: colors.onHero,
    fontSize: fontSize.xs,
    lineHeight: lineHeight.xs,
    fontWeight: fontWeight.medium,
    textAlign: "center",
  },
}));
