import type { Stop } from "../../foundation/async/stop";
import { CallScreen } from "../../platform/callScreen";
import { os } from "../../platform/device";
import { type Calls, useCallStore } from "../state/callStore";
import { startCallWork } from "../state/callWork";

/** The window is in call mode for as long as a call rings or runs, also in a run without a screen. */
export function startCallScreenMode(): Stop {
  if (os !== "android") return () => {};
  return useCallStore.subscribe((calls, before) => {
    if (isCallOn(calls) !== isCallOn(before))
      startCallWork(setCallMode(isCallOn(calls)), "[call] setCallMode failed:");
  });
}

const isCallOn = ({ incomingCall, incomingGroupCall, activeCall }: Calls) =>
  Boolean(incomingCall || incomingGroupCall || activeCall);

async function setCallMode(on: boolean): Promise<void> {
  await CallScreen.get()?.setCallMode?.(on);
}
