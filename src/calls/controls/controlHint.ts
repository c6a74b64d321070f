/*
 * Tells the user why a control cannot be used, in a text that goes away by itself and is announced
 * to screen readers. An explanation checks the permission first and then ends in the same `show`
 * as a ready-made text. A ref remembers the latest request, so that late answers can be told
 * apart.
 */
import { useEffect, useRef, useState } from "react";
import { t } from "../../foundation/i18n/translate";
import { AccessibilityInfo } from "../../foundation/trackedToolkit";
import { setTimer } from "../../platform/clock";
import { Permissions } from "../../platform/permissions";
import { CALL_UI } from "../conference/callUi";

export interface ControlHint {
  text: string;
  showSettings: boolean;
}

const DEVICES = {
  camera: { permission: "CAMERA", noAccess: "call.noCameraAccess", unavailable: "call.cameraUnavailable" },
  microphone: {
    permission: "RECORD_AUDIO",
    noAccess: "call.noMicAccess",
    unavailable: "call.micUnavailable",
  },
} as const;

export type CallDevice = keyof typeof DEVICES;

/** Never prompts and never rejects. */
export async function describeUnavailable(kind: CallDevice): Promise<ControlHint> {
  const device = DEVICES[kind];
  // A check that fails counts as unavailable, so the hint neither blames the permission nor offers
  // the settings.
  const status = await Permissions.check(device.permission).catch(() => "unavailable");
  const isRefused = status === "denied" || status === "blocked";
  return { text: t(isRefused ? device.noAccess : device.unavailable), showSettings: isRefused };
}

/** The hint that was asked for last wins, also over an explanation that is still being looked up. */
export function useControlHint(onShown: () => void) {
  const [hint, setHint] = useState<ControlHint>();
  const lastAsked = useRef<object>(undefined);

  // A new hint object restarts the time, even with the same text.
  useEffect(() => hint && setTimer(() => setHint(undefined), CALL_UI.hintMs), [hint]);
  useEffect(
    () => () => {
      // After an unmount no answer matches, so nothing is announced any more.
      lastAsked.current = undefined;
    },
    [],
  );

  function show(next: ControlHint): void {
    // Holds a hint or a promise; only its identity is compared.
    lastAsked.current = next;
    setHint(next);
    AccessibilityInfo.announceForAccessibility(next.text);
    onShown();
  }

  function explain(kind: CallDevice): void {
    const answer = describeUnavailable(kind);
    lastAsked.current = answer;
    void answer.then((next) => lastAsked.current === answer && show(next));
  }

  return { hint, show, explain, hide: () => setHint(undefined) };
}
