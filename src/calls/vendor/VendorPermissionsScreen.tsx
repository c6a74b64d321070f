/*
 * Shows numbered cards for the phone maker's settings, then one for the battery exemption and one
 * for the push test. The phone's kind selects the texts and steps through `vendorChecklist`, and
 * `useBackgroundChecks` supplies the states that tick the last two cards off. Buttons that open a
 * setting go through `openSetting`, whose result decides which hints appear below the cards.
 */
import { type ReactNode, useEffect, useState } from "react";
import { resolveMemberName } from "../../chatdata/directory/memberName";
import { usePersonLookup } from "../../chats/contacts/personLookup";
import { bestEffort } from "../../foundation/async/bestEffort";
import { t } from "../../foundation/i18n/translate";
import { fontSize, fontWeight, lineHeight, makeStyles, radius, spacing } from "../../foundation/theme";
import { ScrollView, Text, View } from "../../foundation/trackedToolkit";
import { pushTestCopy } from "../../notifications/push/pushTest";
import { useSafeAreaInsets } from "../../platform/safeArea";
import { useMainNavigation, useRouteParams } from "../../routes/routes";
import { PrimaryButton, SecondaryButton } from "../../uikit/UiKit";
import { useBackgroundChecks } from "./useBackgroundChecks";
import { vendorChecklist } from "./vendorChecklist";
import {
  getVendorKind,
  type OpenerResult,
  requestIgnoreBatteryOptimizations,
  type VendorKind,
} from "./vendorSetup";

/** Walks the user through the settings that let a call ring while the app is closed. */
export function VendorPermissionsScreen() {
  const styles = useStyles();
  const navigation = useMainNavigation();
  // The id of a caller whose call was missed. Without it, or without any route parameters, the
  // card about the missed call is left out.
  const missedFrom = useRouteParams<"VendorPermissions">()?.missedFrom;
  const { bottom } = useSafeAreaInsets();
  // The battery card is numbered after these steps: two steps make it number 3, a single one
  // number 2.
  const { lead, steps, fallbackHint } = vendorChecklist(useVendorKind());
  const { isExempt, testStatus, isStarting, runPushTest } = useBackgroundChecks();
  const { hints, openSetting } = useOpenerHints();
  // Derived at each render, so the card follows the status. When the copy has no button, none is
  // drawn.
  const test = pushTestCopy(testStatus);

  return (
    <ScrollView contentContainerStyle={[styles.page, { paddingBottom: bottom + spacing.lg }]}>
      {missedFrom && <MissedCallCard callerId={missedFrom} />}
      <Text style={styles.lead}>{lead}</Text>
      {steps.map(({ id, title, text, open }, index) => (
        <Card key={id} title={`${index + 1}. ${title}`} text={text}>
          <SecondaryButton title={t("vendorPermissions.openSetting")} onPress={() => openSetting(open)} />
        </Card>
      ))}
      <Card
        title={`${steps.length + 1}. ${t("vendorPermissions.batteryTitle")}`}
        text={t(isExempt ? "vendorPermissions.batteryOk" : "vendorPermissions.batteryText")}
        done={isExempt}
      >
        {!isExempt && (
          <SecondaryButton
            title={t("vendorPermissions.allow")}
            onPress={() => openSetting(requestIgnoreBatteryOptimizations)}
          />
        )}
      </Card>
      <Card title={t("pushTest.title")} text={test.text} done={test.passed} failed={test.failed}>
        {test.button && <SecondaryButton title={test.button} disabled={isStarting} onPress={runPushTest} />}
      </Card>
      {hints.batteryList && <Text style={styles.text}>{t("vendorPermissions.batteryListHint")}</Text>}
      {hints.fallback && <Text style={styles.text}>{fallbackHint}</Text>}
      <PrimaryButton title={t("common.done")} onPress={() => navigation.goBack()} />
      <Text style={[styles.text, styles.footnote]}>{t("vendorPermissions.footnote")}</Text>
    </ScrollView>
  );
}

function useVendorKind(): VendorKind {
  const [kind, setKind] = useState<VendorKind>();
  // The `void` makes the effect return nothing, as React would take a returned value for the
  // cleanup function.
  useEffect(() => void getVendorKind().then(setKind), []);
  // Until the kind is known, the "miui" checklist is shown, so the texts and the number of steps
  // may change shortly after the first render.
  return kind ?? "miui";
}

/** When a button opens something other than the maker's own screen, a hint tells where to go from there. */
function useOpenerHints() {
  // The hints are only ever switched on, and stay until the screen is closed. A later button that
  // does open the maker's screen does not remove them.
  const [hints, setHints] = useState({ batteryList: false, fallback: false });

  // "vendor" means that the intended screen opened and no hint is needed. "list" turns on the
  // battery hint, and any other result, such as "appDetails", the general one.
  function noteFallback(result: OpenerResult) {
    if (result === "vendor") return;
    // Merges into the latest state, since two openers may finish one after the other: "list" and
    // then "appDetails" leave both hints on.
    setHints((shown) => ({ ...shown, [result === "list" ? "batteryList" : "fallback"]: true }));
  }

  // An opener that rejects never reaches `noteFallback`, so a failure adds no hint.
  const openSetting = (open: () => Promise<OpenerResult>) =>
    bestEffort(open().then(noteFallback), "[vendor] настройка не открылась:");
  return { hints, openSetting };
}

/**
 * A component of its own, because a hook cannot be called conditionally: the person lookup runs
 * only when there is a caller to name.
 */
function MissedCallCard({ callerId }: { callerId: string }) {
  const name = resolveMemberName(usePersonLookup()(callerId));
  return (
    <Card title={t("vendorPermissions.missedTitle", { name })} text={t("vendorPermissions.missedText")} />
  );
}

/**
 * `done` adds a tick to the title and `failed` colours the text. The two are independent, and a
 * card given neither looks neutral.
 */
interface CardProps {
  title: string;
  text: string;
  done?: boolean;
  failed?: boolean;
  children?: ReactNode;
}

function Card({ title, text, done, failed, children }: CardProps) {
  const styles = useStyles();
  return (
    <View style={styles.card}>
      <Text accessibilityRole="header" style={styles.title}>
        {done ? `${title} ✓` : title}
      </Text>
      <Text style={[styles.text, failed && styles.failed]}>{text}</Text>
      {children}
    </View>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  page: { gap: spacing.md, padding: spacing.lg },
  lead: { fontSize: fontSize.md, lineHeight: lineHeight.md, color: colors.ink },
  card: { gap: spacing.sm, padding: spacing.lg, borderRadius: radius.lg, backgroundColor: colors.surface },
  title: {
    fontSize: fontSize.md,
    lineHeight: lineHeight.md,
    fontWeight: fontWeight.semibold,
    color: colors.ink,
  },
  text: { fontSize: fontSize.sm, lineHeight: lineHeight.sm, color: colors.muted },
  failed: { color: colors.danger },
  footnote: { textAlign: "center" },
}));
