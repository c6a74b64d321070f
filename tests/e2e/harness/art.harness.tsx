// A gallery of the avatars, moods and streak art, to be looked at and to be tried with real touches.
import type { ReactNode } from "react";
import { createRoot } from "react-dom/client";
import { Pressable, ScrollView, Text, View } from "react-native";
import { usePresenceStore } from "../../../src/chatdata/directory/presenceStore";
import { useUserDirectoryStore } from "../../../src/chatdata/directory/userDirectoryStore";
import { registerAllBundles } from "../../../src/foundation/i18n/registerAllBundles";
import { ThemeProvider, useTheme } from "../../../src/foundation/theme";
import { installThemePatches } from "../../../src/foundation/theme/installThemePatches";
import { useAppConfigStore } from "../../../src/session/config/appConfigStore";
import { useAvatarProvidersStore } from "../../../src/uikit/avatars/providersStore";
import { MOOD_KINDS } from "../../../src/uikit/moods/kinds";
import { MoodHeroOverlay } from "../../../src/uikit/moods/MoodHeroOverlay";
import { MotionClockProvider } from "../../../src/uikit/streaks/motion/motionClock";
import { STREAK_STAGES, type StreakKind, type StreakView } from "../../../src/uikit/streaks/streakView";
import { Avatar, StreakIndicator, StreakPreview, UserAvatar } from "../../../src/uikit/UiKit";
import { DRAWABLE_STYLES } from "../../../src/wire/constants";

export { useThemeStore } from "../../../src/foundation/theme/themeStore";

/**
 * Six living streaks of growing length, then a gray and a broken one. Both of those last 45 days,
 * like the third living one, so the three differ in nothing but the kind.
 */
const STREAKS = [
  ...[5, 20, 45, 150, 300, 400].map((length) => streakOf("alive", length)),
  streakOf("gray", 45),
  streakOf("broken", 45),
];

registerAllBundles();
installThemePatches();
/**
 * Both galleries render into this one root, so showing one replaces the other.
 */
const root = createRoot(document.querySelector("#root") ?? document.body);

/**
 * The flag drives the shared clock and the animate prop of each preview together. With false the
 * page holds still, which suits a screenshot.
 */
export function showStreaks(moving: boolean): void {
  show(
    <MotionClockProvider active={moving}>
      {DRAWABLE_STYLES.map((style) => (
        <Row key={style}>
          {STREAKS.map((view, index) => (
            <StreakPreview
              key={index}
              style={style}
              view={view}
              size={style === "ring" ? 64 : 84}
              animate={moving}
            />
          ))}
          {STREAKS.map((view, index) => (
            <StreakIndicator key={index} style={style} kind={view.kind} stage={view.stage} />
          ))}
        </Row>
      ))}
    </MotionClockProvider>,
  );
}

/** The pictures are asked for under `/pictures/`, which the test has to answer. */
export function showAvatars(heroHasVideo = false): void {
  // The stores are filled before show() is called, so the first render already finds the users,
  // the provider and the switched-on feature.
  const { config } = useAppConfigStore.getState();
  // Both levels are spread to keep the rest of the config; without that, setting moodPhotos would
  // drop the other features.
  useAppConfigStore.setState({ config: { ...config, features: { ...config.features, moodPhotos: true } } });
  // The key `p` is what the ids p_face and p_mood start with.
  useAvatarProvidersStore.setState({ providers: { p: `${location.origin}/pictures` } });
  // Replaces the lookup itself, so everyone counts as online, the deleted user included.
  usePresenceStore.setState({ isOnline: () => true });
  // Each mood gets a user whose id is the mood's code. That is why the gallery below can pass a
  // code as the userId.
  useUserDirectoryStore
    .getState()
    .rememberUsers([
      { id: "gone", isDeleted: true },
      ...MOOD_KINDS.map(({ code }) => ({ id: code, avatarId: "p_face", mood: moodOf(code) })),
    ]);
  // Sizes are paired with moods by index, so the slice of five and the list of five sizes must
  // change together. The names in the first row double as React keys and have to stay distinct,
  // the empty one included.
  show(
    <>
      <Row>
        {["Анна Петрова", "bob", "🦊 Fox", "", "Мария"].map((name) => (
          <Avatar key={name} name={name} size={48} />
        ))}
        <UserAvatar userId="gone" name="Deleted" size={48} showOnline />
      </Row>
      <Row>
        {MOOD_KINDS.slice(0, 5).map(({ code }, index) => (
          <Pressable key={code} accessibilityRole="button">
            <UserAvatar userId={code} name={code} size={[32, 36, 40, 56, 96][index]} showOnline showMood />
          </Pressable>
        ))}
      </Row>
      <View testID="hero" style={{ width: 300 }}>
        <MoodHeroOverlay
          userId="cute"
          name="cute"
          mood={{ ...moodOf("cute"), hasVideo: heroHasVideo }}
          avatarSize={120}
          anchor={() => ({ left: 16, top: 328 })}
        >
          <View style={{ height: 400, backgroundColor: "#456" }} />
        </MoodHeroOverlay>
      </View>
    </>,
  );
}

function streakOf(kind: StreakKind, length: number): StreakView {
  // Counts the thresholds already reached, and that count is also the index of the next one,
  // provided the list ascends. Were the thresholds 10, 30 and 100, a length of 45 would give stage
  // 2 and next 100; past the last one, next is null.
  const stage = STREAK_STAGES.filter((days) => days <= length).length;
  const next = STREAK_STAGES[stage] ?? null;
  return { kind, length, best: length, stage, next, progress: 0, halfDay: null, restoreUntil: null };
}

function moodOf(kind: string) {
  // The end lies far enough ahead that the mood does not run out during a test. The hero spreads
  // this object and overrides hasVideo.
  return { id: "p_mood", hasVideo: false, kind, until: "2999-01-01T00:00:00Z" };
}

function show(content: ReactNode): void {
  root.render(
    <ThemeProvider>
      <Sheet>{content}</Sheet>
    </ThemeProvider>,
  );
}

/**
 * A component of its own because useTheme has to be called below the ThemeProvider that show()
 * puts up. The caption with palette and scheme tells which theme a screenshot was taken in.
 */
function Sheet({ children }: { children: ReactNode }) {
  const { colors, palette, scheme } = useTheme();
  return (
    <ScrollView
      style={{ backgroundColor: colors.background }}
      contentContainerStyle={{ padding: 16, gap: 14 }}
    >
      <Text style={{ color: colors.muted }}>{`${palette} ${scheme}`}</Text>
      {children}
    </ScrollView>
  );
}

function Row({ children }: { children: ReactNode }) {
  return <View style={{ flexDirection: "row", alignItems: "center", gap: 14 }}>{children}</View>;
}
