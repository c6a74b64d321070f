import { t } from "../../foundation/i18n/translate";
import { fontSize, fontWeight, spacing, type ThemeColors, useTheme } from "../../foundation/theme";
import { Pressable, StyleSheet, Text, View } from "../../foundation/trackedToolkit";
import type { StackNavigationOptions } from "../../platform/navigation";
import { useSafeAreaInsets } from "../../platform/safeArea";
import { useReduceMotion } from "../../uikit/device/devicePerformance";
import { usePageColumn } from "../../uikit/frames/pageColumn";
import { IconBack } from "../../uikit/UiKit";

/** How a route of a stack comes in, and what is drawn around its screen. */
type Frame = keyof ReturnType<typeof framesFor>;

export interface Framed {
  frame: Frame;
  /** For a map, a picture or a call. All others that slide in are a page, which stays narrow in a wide window. */
  fillsWindow?: boolean;
}

const HEADER_HEIGHT = 56;
/** The title is large already, and has one line: any larger, the longest ones are cut on a narrow phone. */
const MAX_TITLE_SCALE = 1.1;

function framesFor(colors: ThemeColors, margin: number, statusBarHeight: number) {
  // Without `flex` a card grows with its content, and the browser's page scrolls instead of the screen's list.
  // Without `willChange` it is painted anew in every frame of a slide, wallpaper and all.
  const cardStyle = { flex: 1, backgroundColor: colors.background, willChange: "transform" };
  const bare = { headerShown: false, cardStyle, animation: "slide_from_right" } as const;
  const page = { ...bare, cardStyle: { ...cardStyle, paddingHorizontal: margin } } as const;
  const modal = { ...page, animation: "slide_from_bottom" } as const;
  const height = statusBarHeight + HEADER_HEIGHT;
  const header = {
    ...page,
    headerShown: true,
    headerMode: "screen",
    headerStyle: { height, backgroundColor: colors.background },
    headerTintColor: colors.ink,
    headerShadowVisible: false,
    headerTitleAlign: "left",
    // The library's own texts and buttons would follow neither the look nor the font scale.
    headerTitle: (props) => <HeaderTitle {...props} />,
    headerLeft: (props) => <BackButton {...props} />,
  } satisfies StackNavigationOptions;

  return {
    root: { ...bare, animation: "none" },
    bare,
    header,
    untitledHeader: { ...header, headerTitle: () => null },
    headerOverHero: {
      ...header,
      headerTitle: () => null,
      headerTransparent: true,
      headerStyle: { height },
      headerTintColor: colors.onHero,
      // The page scrolls under the arrow, which would vanish over a light panel.
      headerLeft: (props) => <BackButton {...props} shaded />,
    },
    modal,
    lockedModal: { ...modal, gestureEnabled: false },
    sheet: { ...bare, presentation: "transparentModal", animation: "fade", cardStyle: { flex: 1 } },
  } satisfies Record<string, StackNavigationOptions>;
}

/** Gives the options of a route in the present look. */
export function useFrameOptions(): (framed: Framed) => StackNavigationOptions {
  const frames = framesFor(useTheme().colors, usePageColumn().margin, useSafeAreaInsets().top);
  const reduceMotion = useReduceMotion();
  return ({ frame, fillsWindow }) => ({
    ...frames[frame],
    ...(fillsWindow && { cardStyle: frames.bare.cardStyle }),
    ...(reduceMotion && { animation: "none" }),
  });
}

function HeaderTitle({ children, tintColor }: { children: string; tintColor?: string }) {
  if (!children) return null;
  return (
    <Text
      accessibilityRole="header"
      numberOfLines={1}
      maxFontSizeMultiplier={MAX_TITLE_SCALE}
      style={[styles.title, { color: tintColor }]}
    >
      {children}
    </Text>
  );
}

function BackButton({
  tintColor,
  shaded,
  onPress,
}: {
  tintColor?: string;
  shaded?: boolean;
  onPress?(): void;
}) {
  const { colors } = useTheme();
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={t("common.back")}
      onPress={onPress}
      style={styles.back}
    >
      <View style={shaded && styles.shade}>
        <IconBack color={tintColor ?? colors.ink} size={24} />
      </View>
    </Pressable>
  );
}

const styles = StyleSheet.create({
  title: { fontSize: fontSize.lg, fontWeight: fontWeight.bold },
  shade: { padding: 6, borderRadius: 18, backgroundColor: "rgba(0,0,0,0.32)" },
  back: { width: 44, height: 44, marginLeft: spacing.xs, alignItems: "center", justifyContent: "center" },
});
