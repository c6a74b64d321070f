/*
 * Shows a short message over the stage and takes it away after two seconds; the hook holds the
 * text and the timer, the component only draws.
 */
import { useEffect, useState } from "react";
import { StyleSheet, Text, View } from "../../../foundation/trackedToolkit";
import { setTimer } from "../../../platform/clock";
import { EDITOR_COLORS } from "../controls/editorColors";

const HINT_MS = 2000;

export function useLimitHint() {
  // A new record for each showing starts the time anew, also for the same text.
  const [hint, setHint] = useState<{ text: string }>();
  // What `setTimer` returns becomes the effect's cleanup, which React runs before the next hint's
  // effect and on unmount, so an old timer cannot cut a newer hint short.
  useEffect(() => hint && setTimer(() => setHint(undefined), HINT_MS), [hint]);
  return { text: hint?.text ?? null, show: (text: string) => setHint({ text }) };
}

export function LimitHint({ text }: { text: string | null }) {
  if (text === null) return null;
  return (
    <View accessibilityRole="alert" style={styles.place}>
      <Text style={styles.plate}>{text}</Text>
    </View>
  );
}

const styles = StyleSheet.create({
  place: { position: "absolute", top: 12, left: 16, right: 16, alignItems: "center", pointerEvents: "none" },
  plate: {
    paddingHorizontal: 12,
    paddingVertical: 6,
    borderRadius: 12,
    backgroundColor: "rgba(0,0,0,0.7)",
    color: EDITOR_COLORS.content,
    fontSize: 14,
    textAlign: "center",
  },
});
