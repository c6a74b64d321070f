/*
 * Draws the top strip of a call: the name of the peer, a status line and the state of the
 * connection. The status line is the running clock during a talk and a waiting text otherwise. The
 * clock hook redraws the strip as it ticks; the rest comes in through props.
 */
import { useId } from "react";
import { t } from "../../foundation/i18n/translate";
import { fontSize, fontWeight, letterSpacing, spacing } from "../../foundation/theme";
import { StyleSheet, Text, View } from "../../foundation/trackedToolkit";
import { useSafeAreaInsets } from "../../platform/safeArea";
import { Defs, LinearGradient, Rect, Stop, Svg } from "../../platform/svg";
import { CALL_UI, TEXT_OVER_VIDEO } from "../conference/callUi";
import type { CallSnapshot } from "../conference/snapshot";
import { CallLinkBar } from "./CallLinkBar";
import { formatCallClock, useTalkClock } from "./talkClock";

type CallHeaderProps = { peerName: string } & Pick<CallSnapshot, "status" | "link">;

export function CallHeader({ peerName, status, link }: CallHeaderProps) {
  const { top } = useSafeAreaInsets();
  // Called in every status, as a hook must be. It keeps its last value when the talk breaks off,
  // but the waiting text hides it then.
  const seconds = useTalkClock(status);
  const waitText = t(status === "connecting" ? "call.connecting" : "call.waiting");
  return (
    <View style={[styles.header, { paddingTop: top + spacing.md }]}>
      <Scrim />
      <View style={styles.identity}>
        <Text numberOfLines={1} style={styles.name}>
          {peerName}
        </Text>
        <Text style={styles.status}>{status === "talking" ? formatCallClock(seconds) : waitText}</Text>
      </View>
      <CallLinkBar link={link} />
    </View>
  );
}

/**
 * Drawn before the texts, so it lies behind them. It fades to fully clear at the lower edge, which
 * leaves no visible border across the picture.
 */
function Scrim() {
  // The fill finds its gradient by id, so each instance needs its own.
  const id = useId();
  return (
    <Svg width="100%" height="100%" style={StyleSheet.absoluteFill}>
      <Defs>
        <LinearGradient id={id} x1="0" y1="0" x2="0" y2="1">
          <Stop offset="0" stopColor={CALL_UI.scrimColor} stopOpacity={CALL_UI.scrimOpacity} />
          <Stop offset="1" stopColor={CALL_UI.scrimColor} stopOpacity={0} />
        </LinearGradient>
      </Defs>
      <Rect width="100%" height="100%" fill={`url(#${id})`} />
    </Svg>
  );
}

/**
 * The header takes no touches at all, so a button placed inside would not react. `minWidth: 0`
 * lets a long name be cut short instead of pushing the link bar aside.
 */
const styles = StyleSheet.create({
  header: {
    flexDirection: "row",
    alignItems: "center",
    gap: spacing.md,
    paddingHorizontal: spacing.lg,
    paddingBottom: spacing.xxl,
    pointerEvents: "none",
  },
  identity: { flex: 1, minWidth: 0, gap: 2 },
  name: {
    color: CALL_UI.headerText,
    fontSize: fontSize.lg,
    fontWeight: fontWeight.semibold,
    letterSpacing: letterSpacing.tight,
    ...TEXT_OVER_VIDEO,
  },
  status: {
    color: CALL_UI.headerSubText,
    fontSize: fontSize.sm,
    fontVariant: ["tabular-nums"],
    ...TEXT_OVER_VIDEO,
  },
});
