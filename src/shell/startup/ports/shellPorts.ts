import { type LocationPorts, quietLocation } from "./location";
import { quietSettings, type SettingsPorts } from "./settings";

export type ShellPorts = LocationPorts & SettingsPorts;

/** What the shell starts, stops and watches in the features. A port that the wiring leaves alone is done at once. */
export const shellPorts: ShellPorts = {
  ...quietLocation,
  ...quietSettings,
};

export function bindShellPorts(ports: Partial<ShellPorts>): void {
  Object.assign(shellPorts, ports);
}
