/*
 * Holds the two banners that can stand above the contacts: a prompt to verify a phone number, and
 * the first incoming request with a link to the others. Neither decides whether it is shown; the
 * screen does that and passes in the request and the count. They share the outer shape and the
 * link style, and differ in colours and layout.
 */
import { t } from "../../../foundation/i18n/translate";
import {
  fontSize,
  fontWeight,
  lineHeight,
  makeStyles,
  radius,
  spacing,
  useTheme,
} from "../../../foundation/theme";
import { Pressable, StyleSheet, Text, View } from "../../../foundation/trackedToolkit";
import { useMainNavigation } from "../../../routes/routes";
import { IconChevron, IconPhone } from "../../../uikit/UiKit";
import type { PersonCard } from "../personCards";
import { InviteRow } from "./personRows";

/**
 * The whole banner is one link to the profile. The action and the rest of the sentence are
 * separate translations, so that the action alone can take the link colour; any space between them
 * has to come from the translations.
 */
export function PhoneBanner() {
  const { colors } = useTheme();
  const styles = useStyles();
  const navigation = useMainNavigation();
  return (
    <Pressable
      accessibilityRole="link"
      onPress={() => navigation.navigate("Profile")}
      style={({ pressed }) => [styles.banner, styles.phone, pressed && styles.pressed]}
    >
      <IconPhone color={colors.brand} size={20} />
      <Text style={styles.phoneText}>
        <Text style={styles.link}>{t("contacts.verifyPhoneAction")}</Text>
        {t("contacts.verifyPhoneRest")}
      </Text>
      <IconChevron color={colors.muted} size={18} />
    </Pressable>
  );
}

interface PinnedInviteProps {
  card: PersonCard;
  /** How many more requests wait behind this one. */
  more: number;
  /**
   * The screen answers by switching to the incoming tab.
   */
  onShowAll(): void;
}

/**
 * With three requests waiting `more` is 2 and the link gives that number; with a single one it is
 * 0 and the link takes its wording without a count. The row is keyed by user, so when the pinned
 * request is answered and the next one moves up, a new row is mounted and no state of the old one
 * carries over.
 */
export function PinnedInvite({ card, more, onShowAll }: PinnedInviteProps) {
  const styles = useStyles();
  return (
    <View style={[styles.banner, styles.invite]}>
      <View style={styles.heading}>
        <Text style={styles.caption}>{t("contacts.pinnedInviteCaption")}</Text>
        <Pressable
          accessibilityRole="button"
          hitSlop={10}
          onPress={onShowAll}
          style={({ pressed }) => pressed && styles.pressed}
        >
          <Text style={styles.link}>
            {more > 0 ? t("contacts.pinnedInviteMore", { count: more }) : t("contacts.pinnedInviteAll")}
          </Text>
        </Pressable>
      </View>
      <InviteRow key={card.userId} card={card} />
    </View>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  banner: { marginHorizontal: spacing.lg, marginBottom: spacing.sm, borderRadius: radius.lg },
  pressed: { opacity: 0.6 },
  link: { color: colors.brand, fontSize: fontSize.sm, fontWeight: fontWeight.semibold },

  phone: {
    flexDirection: "row",
    alignItems: "center",
    gap: spacing.md,
    paddingHorizontal: spacing.lg,
    paddingVertical: spacing.md,
    backgroundColor: colors.brandSoft,
  },
  phoneText: { flex: 1, color: colors.ink, fontSize: fontSize.sm, lineHeight: lineHeight.sm },

  invite: {
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: colors.inviteBorder,
    backgroundColor: colors.inviteBg,
  },
  heading: {
    flexDirection: "row",
    justifyContent: "space-between",
    paddingHorizontal: spacing.lg,
    paddingTop: spacing.md,
  },
  caption: { color: colors.inkSecondary, fontSize: fontSize.sm, fontWeight: fontWeight.medium },
}));
