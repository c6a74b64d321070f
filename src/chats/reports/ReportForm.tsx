import { t } from "../../foundation/i18n/translate";
import { fontSize, fontWeight, makeStyles, spacing, useTheme } from "../../foundation/theme";
import { ScrollView, StyleSheet, Text, View } from "../../foundation/trackedToolkit";
import { buildValue } from "../../platform/buildValues";
import {
  IconBan,
  IconCheck,
  type IconComponent,
  IconCopyright,
  IconHelpCircle,
  IconMegaphone,
  IconMessageWarning,
  IconShieldAlert,
  ListRow,
  Panel,
  PanelDivider,
  PrimaryButton,
  SecondaryButton,
  TextField,
} from "../../uikit/UiKit";
import {
  REPORT_COMMENT_MAX,
  REPORT_MAX_MESSAGES,
  REPORT_REASONS,
  type ReportReason,
} from "../../wire/reports";
import { Paragraph, Problem, Title } from "./dialogTexts";
import type { ReportTarget } from "./evidence";
import type { ReportFlow } from "./useReportFlow";

const ICON_SIZE = 20;
/** A deployment names its own mailbox in the setting. */
const SAMPLE_COPYRIGHT_EMAIL = "copyright@zuna.example";

/**
 * The `Record` type makes the compiler demand an icon for each reason, so a new reason does not
 * build until it has one here.
 */
const REPORT_REASON_ICON: Record<ReportReason, IconComponent> = {
  spam: IconMegaphone,
  fraud: IconShieldAlert,
  abuse: IconMessageWarning,
  illegal: IconBan,
  copyright: IconCopyright,
  other: IconHelpCircle,
};

interface ReportFormProps {
  kind: ReportTarget["kind"];
  flow: ReportFlow;
  onCancel(): void;
}

/**
 * The title's key is built from `kind`, so a new kind of target needs its own `report.title` text.
 */
export function ReportForm({ kind, flow, onCancel }: ReportFormProps) {
  const styles = useStyles();
  // `||` and not `??`, so that a setting left empty also falls back to the sample.
  const email = buildValue("COPYRIGHT_CONTACT_EMAIL") || SAMPLE_COPYRIGHT_EMAIL;
  // The notice counts the messages that go along with the reported one, hence the limit less one:
  // a limit of 10 would be announced as 9. `keyboardShouldPersistTaps` lets a tap on a reason work
  // while the keyboard is open, instead of merely closing it.
  return (
    <>
      <Title>{t(`report.title.${kind}`)}</Title>
      <ScrollView
        keyboardShouldPersistTaps="handled"
        style={styles.scroll}
        contentContainerStyle={styles.fields}
      >
        {kind === "message" && (
          <Paragraph>{t("report.dialog.evidenceNotice", { n: REPORT_MAX_MESSAGES - 1 })}</Paragraph>
        )}
        <Text style={styles.prompt}>{t("report.reasonPrompt")}</Text>
        <Reasons chosen={flow.reason} onChoose={flow.setReason} />
        {flow.reason === "copyright" && <Paragraph>{t("report.copyrightHint", { email })}</Paragraph>}
        <TextField
          flush
          multiline
          style={styles.commentInput}
          value={flow.comment}
          onChangeText={flow.setCommentText}
          maxLength={REPORT_COMMENT_MAX}
          placeholder={t("report.commentPlaceholder")}
        />
        <Problem text={flow.error} />
      </ScrollView>
      <PrimaryButton title={t("report.next")} disabled={!flow.reason} onPress={flow.next} />
      <SecondaryButton title={t("report.cancel")} variant="ghost" disabled={flow.busy} onPress={onCancel} />
    </>
  );
}

/**
 * Holds no choice itself: `chosen` comes from the flow, and null leaves every row unmarked.
 */
function Reasons({
  chosen,
  onChoose,
}: {
  chosen: ReportReason | null;
  onChoose(reason: ReportReason): void;
}) {
  const { colors } = useTheme();
  const styles = useStyles();
  return (
    <Panel style={styles.reasons}>
      {REPORT_REASONS.map((reason, index) => {
        const Icon = REPORT_REASON_ICON[reason];
        const isChosen = reason === chosen;
        // The divider is drawn above each row but the first, so none hangs at the top or the
        // bottom. Its inset is the icon's width plus the spacing on both sides, and must change
        // along with `ICON_SIZE`.
        return (
          <View key={reason} style={isChosen && styles.chosen}>
            {index > 0 && <PanelDivider inset={spacing.lg + ICON_SIZE + spacing.md} />}
            <ListRow
              variant="flat"
              dense
              regularTitle
              title={t(`report.reason.${reason}`)}
              titleLines={2}
              left={<Icon size={ICON_SIZE} color={isChosen ? colors.brand : colors.muted} />}
              right={isChosen && <IconCheck size={ICON_SIZE} color={colors.brand} />}
              selected={isChosen}
              onPress={() => onChoose(reason)}
            />
          </View>
        );
      })}
    </Panel>
  );
}

/**
 * Without `flexGrow: 0` the scroll view would stretch over spare height and push the buttons away
 * from a short form.
 */
const useStyles = makeStyles(({ colors }) => ({
  scroll: { flexGrow: 0 },
  fields: { gap: spacing.md },
  prompt: { color: colors.ink, fontSize: fontSize.md, fontWeight: fontWeight.semibold },
  reasons: {
    marginTop: 0,
    marginHorizontal: 0,
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: colors.border,
  },
  chosen: { backgroundColor: colors.brandSoft },
  commentInput: { minHeight: 92 },
}));
