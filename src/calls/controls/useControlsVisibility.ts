import { useCallback, useEffect, useState } from "react";
import { setTimer } from "../../platform/clock";
import { CALL_UI } from "../conference/callUi";

/** Controls hide by themselves and at a tap, but only while that is `enabled`: without a picture nobody looks for them. */
export function useControlsVisibility({ enabled, paused }: { enabled: boolean; paused: boolean }) {
  // Every interaction makes a new object, which starts the wait anew.
  const [shown, setShown] = useState({ visible: true });
  if (!enabled && !shown.visible) setShown({ visible: true });

  useEffect(() => {
    if (shown.visible && enabled && !paused)
      return setTimer(() => setShown({ visible: false }), CALL_UI.autoHideMs);
  }, [shown, enabled, paused]);

  const toggle = useCallback(() => setShown(({ visible }) => ({ visible: !visible })), []);
  const keepVisible = useCallback(() => setShown({ visible: true }), []);
  return { visible: shown.visible, toggle: enabled ? toggle : undefined, keepVisible };
}
