/*
 * Shows how the premium subscription stands and, if there is something to do about it, a button.
 * All of it comes from usePremium; the screen only decides which parts appear, and the source
 * note, the action and the unsupported notice do so independently of one another.
 */
import { t } from "../../foundation/i18n/translate";
import { fontSize, lineHeight, makeStyles, spacing } from "../../foundation/theme";
import { Text, View } from "../../foundation/trackedToolkit";
import { premiumStatusLine } from "../../profile/payments/premiumView";
import { usePremium } from "../../profile/payments/usePremium";
import { SettingsPage } from "../../uikit/frames/SettingsPage";
import { SettingsRow } from "../../uikit/rows/settingsRows";
import { IconSparkles, Panel, PrimaryButton } from "../../uikit/UiKit";

export function SettingsPremiumScreen() {
  const styles = useStyles();
  // The action only chooses the button's words, through the key "premium." plus its name, so a new
  // action needs a translation too. The press is the same for each.
  const { view, busy, openCabinet } = usePremium();
  // A missing key is passed on as it is; the ternary below turns it into null, since React Native
  // does not accept a bare string outside a Text.
  const source = view.sourceKey && t(view.sourceKey);
  return (
    <SettingsPage>
      <Panel>
        <SettingsRow Icon={IconSparkles} title={t("premium.title")} subtitle={premiumStatusLine(view)} />
      </Panel>
      {source ? <Text style={styles.note}>{source}</Text> : null}
      {view.action && (
        <View style={styles.cabinet}>
          <PrimaryButton
            testID="premium-open-cabinet"
            title={t(`premium.${view.action}`)}
            loading={busy}
            onPress={openCabinet}
          />
          <Text style={[styles.note, styles.hint]}>{t("premium.cabinetHint")}</Text>
        </View>
      )}
      {view.unsupported && <Text style={styles.note}>{t("payment.unsupported")}</Text>}
    </SettingsPage>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  note: {
    marginTop: spacing.sm,
    marginHorizontal: spacing.lg,
    color: colors.muted,
    fontSize: fontSize.sm,
    lineHeight: lineHeight.sm,
  },
  cabinet: { marginTop: spacing.xl, marginHorizontal: spacing.lg },
  hint: { textAlign: "center" },
}));
