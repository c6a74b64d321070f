/*
 * Tells the user that the account is blocked, why and until when, from the route parameters alone;
 * it makes no request. reportRefusal opens it with whatever the refusal carried, so either fact
 * may be absent and is then shown as a dash. The only button leads back to the login page.
 */
import { formatUntil } from "../../../foundation/format/dates";
import { t } from "../../../foundation/i18n/translate";
import { fontSize, fontWeight, lineHeight, makeStyles, radius, spacing } from "../../../foundation/theme";
import { Text, View } from "../../../foundation/trackedToolkit";
import { useAuthNavigation, useRouteParams } from "../../../routes/routes";
import { Note } from "../../../uikit/forms/Note";
import { PressableScale } from "../../../uikit/UiKit";
import { Page } from "../common/Page";
import { PageHeading } from "../common/PageHeading";

const NOT_GIVEN = "—";

export function BlockedScreen() {
  // popTo drops the screens above Login, so the way back does not stop at a code or user name form
  // whose request was just refused.
  const navigation = useAuthNavigation();
  const { reason, blockedUntil } = useRouteParams<"Blocked">();
  const styles = useStyles();
  return (
    <Page centred>
      <Text aria-hidden allowFontScaling={false} style={styles.sign}>
        🚫
      </Text>
      <PageHeading title={t("auth.blocked.title")} danger />
      <View style={styles.card}>
        <Fact label={t("auth.blocked.reason")} value={reason || NOT_GIVEN} />
        <Fact label={t("auth.blocked.term")} value={blockTerm(blockedUntil)} />
      </View>
      <Note>{t("auth.blocked.support")}</Note>
      <PressableScale
        accessibilityRole="button"
        onPress={() => navigation.popTo("Login")}
        style={styles.back}
      >
        <Text style={styles.backTitle}>{t("common.back")}</Text>
      </PressableScale>
    </Page>
  );
}

/**
 * Makes the text for the end of the block. A missing or empty value gives the dash.
 */
function blockTerm(blockedUntil: string | undefined): string {
  if (!blockedUntil) return NOT_GIVEN;
  // Date.parse gives milliseconds since 1970, so "1970-01-01T00:01:00Z" becomes 60000. Text that
  // it cannot read gives NaN, which must not reach formatUntil, so the time is left empty.
  const endsAt = Date.parse(blockedUntil);
  return t("auth.blocked.until", { time: Number.isNaN(endsAt) ? "" : formatUntil(endsAt) });
}

/**
 * A label above its value. It calls useStyles itself because the hook's result in BlockedScreen is
 * local to that component.
 */
function Fact({ label, value }: { label: string; value: string }) {
  const styles = useStyles();
  return (
    <View>
      <Text style={styles.label}>{label}</Text>
      <Text style={styles.value}>{value}</Text>
    </View>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  sign: { marginBottom: spacing.lg, fontSize: 56, textAlign: "center" },
  card: {
    gap: spacing.md,
    marginBottom: spacing.lg,
    padding: spacing.lg,
    borderRadius: radius.lg,
    backgroundColor: colors.surface,
  },
  label: { color: colors.muted, fontSize: fontSize.sm, lineHeight: lineHeight.sm },
  value: {
    color: colors.ink,
    fontSize: fontSize.md,
    lineHeight: lineHeight.md,
    fontWeight: fontWeight.medium,
  },
  back: {
    minHeight: 50,
    marginTop: spacing.xl,
    borderRadius: radius.md,
    backgroundColor: colors.danger,
    alignItems: "center",
    justifyContent: "center",
  },
  backTitle: { color: colors.onAccent, fontSize: fontSize.md, fontWeight: fontWeight.semibold },
}));
