/*
 * Draws a page with a mascot, a title, a panel of short promises and a button that goes back.
 * WelcomeScreen chooses sizes by screen and keeps the content clear of the system bars, while
 * Traits turns the TRAITS table into rows, so another promise needs just another entry there.
 */
import { Fragment } from "react";
import { t } from "../../foundation/i18n/translate";
import { fontWeight, HERO_TITLE, makeStyles, spacing, useByScreen, useTheme } from "../../foundation/theme";
import { ScrollView, Text, View } from "../../foundation/trackedToolkit";
import { useSafeAreaInsets } from "../../platform/safeArea";
import { useMainNavigation } from "../../routes/routes";
import {
  BrandMascot,
  IconChat,
  IconShield,
  IconTile,
  IconUser,
  ListRow,
  Panel,
  PanelDivider,
  PrimaryButton,
} from "../../uikit/UiKit";

const MASCOT_HEIGHT = { compact: 96, regular: 140 };
/**
 * Used for the tile and for the divider's inset, so the line stays aligned with the texts when the
 * size changes.
 */
const TILE_SIZE = 36;
/** Where the texts of a row begin. */
const DIVIDER_INSET = spacing.lg + TILE_SIZE + spacing.md;

/**
 * `as const` keeps the literal types, so `color` can index the theme's colors and the texts can
 * serve as keys for `t`.
 */
const TRAITS = [
  { Icon: IconShield, color: "cta", title: "welcome.ownTitle", body: "welcome.ownBody" },
  { Icon: IconUser, color: "accentWarm", title: "welcome.noPhoneTitle", body: "welcome.noPhoneBody" },
  { Icon: IconChat, color: "brand", title: "welcome.e2eeTitle", body: "welcome.e2eeBody" },
] as const;

/** Greets the user of a new account, once. */
export function WelcomeScreen() {
  const navigation = useMainNavigation();
  const styles = useStyles();
  const { top, bottom } = useSafeAreaInsets();
  const mascotHeight = useByScreen(MASCOT_HEIGHT);
  const titleSize = useByScreen(HERO_TITLE);
  // The insets are added to the page's own spacing, so where an inset is 0 the xl spacing remains.
  const clearOfBars = { paddingTop: top + spacing.xl, paddingBottom: bottom + spacing.xl };

  return (
    <ScrollView contentContainerStyle={[styles.page, clearOfBars]}>
      <BrandMascot height={mascotHeight} style={styles.mascot} />
      <Text accessibilityRole="header" textBreakStrategy="balanced" style={[styles.title, titleSize]}>
        {t("welcome.title")}
      </Text>
      <Traits />
      <View style={styles.action}>
        <PrimaryButton title={t("welcome.ok")} onPress={() => navigation.goBack()} />
      </View>
    </ScrollView>
  );
}

/**
 * A divider precedes each row except the first: three rows get two dividers.
 */
function Traits() {
  const { colors } = useTheme();
  return (
    <Panel>
      {TRAITS.map(({ Icon, color, title, body }, index) => (
        <Fragment key={title}>
          {index > 0 && <PanelDivider inset={DIVIDER_INSET} />}
          <ListRow
            variant="flat"
            left={<IconTile Icon={Icon} color={colors[color]} iconColor={colors.onAccent} size={TILE_SIZE} />}
            title={t(title)}
            subtitle={t(body)}
            wraps
          />
        </Fragment>
      ))}
    </Panel>
  );
}

/**
 * flexGrow lets short content fill the height, which gives justifyContent room to centre it.
 * Longer content still scrolls.
 */
const useStyles = makeStyles(({ colors }) => ({
  page: { flexGrow: 1, justifyContent: "center" },
  mascot: { alignSelf: "center" },
  title: {
    margin: spacing.lg,
    marginBottom: spacing.sm,
    color: colors.ink,
    fontWeight: fontWeight.bold,
    textAlign: "center",
  },
  action: { marginTop: spacing.xl, marginHorizontal: spacing.lg },
}));
