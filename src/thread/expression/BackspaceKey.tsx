/*
 * A key that deletes once for a tap, and for a hold of 350 ms deletes at once and then every 80 ms
 * until the finger lifts.
 */
import { useEffect, useRef } from "react";
import { t } from "../../foundation/i18n/translate";
import { useTheme } from "../../foundation/theme";
import { Pressable } from "../../foundation/trackedToolkit";
import { setRepeating } from "../../platform/clock";
import { IconBackspace } from "../../uikit/UiKit";

const HOLD_MS = 350;
const REPEAT_MS = 80;

/** Repeats while it is held, like a keyboard's. */
export function BackspaceKey({ onBackspace }: { onBackspace(): void }) {
  const { colors } = useTheme();
  const stopRepeating = useRef<() => void>(undefined);
  // A key that unmounts while it is held may get no press-out, and the repeating would go on
  // without it.
  useEffect(() => () => stopRepeating.current?.(), []);

  // The repeats call the handler of the render in which the hold began, even if the host passes a
  // newer one meanwhile.
  function startRepeating() {
    onBackspace();
    stopRepeating.current = setRepeating(onBackspace, REPEAT_MS);
  }

  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={t("chats.emoji.backspace")}
      hitSlop={8}
      delayLongPress={HOLD_MS}
      onPress={() => onBackspace()}
      onLongPress={startRepeating}
      onPressOut={() => stopRepeating.current?.()}
    >
      <IconBackspace color={colors.muted} size={22} />
    </Pressable>
  );
}
