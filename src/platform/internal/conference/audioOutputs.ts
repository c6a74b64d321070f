import { create } from "../../store";
import type { AudioOutput } from "./state";

/** A browser tells the kind of an output only through its name. */
const TYPE_BY_NAME: [RegExp, string][] = [
  [/bluetooth|airpods/i, "BLUETOOTH"],
  [/earpiece/i, "EARPIECE"],
  [/headphone|headset|наушник|гарнитур/i, "HEADPHONES"],
];

/** The browser's devices as they were last listed, and the output that the user chose. */
export const useDevices = create<{ devices?: MediaDeviceInfo[]; chosenId?: string }>()(() => ({}));

export function refreshDevices(): void {
  navigator.mediaDevices
    ?.enumerateDevices()
    .then((devices) => useDevices.setState({ devices }))
    .catch((error) => console.warn("[conference] no list of devices:", error));
}

export function chooseOutput(chosenId: string): void {
  useDevices.setState({ chosenId });
}

/** The first output is the system's default. It takes over when the chosen one is unplugged. */
export function audioOutputs(): AudioOutput[] {
  const { devices = [], chosenId } = useDevices.getState();
  const outputs = devices.filter(({ kind, deviceId }) => kind === "audiooutput" && deviceId);
  const selected = outputs.find(({ deviceId }) => deviceId === chosenId) ?? outputs[0];
  return outputs.map((output) => ({
    type: TYPE_BY_NAME.find(([name]) => name.test(output.label))?.[1] ?? "SPEAKER",
    uid: output.deviceId,
    name: output.label || undefined,
    selected: output === selected,
  }));
}
