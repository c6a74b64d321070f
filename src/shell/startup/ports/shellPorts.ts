import { quietSettings, type SettingsPorts } from "./settings";

export type ShellPorts = SettingsPorts;

/** What the shell starts, stops and watches in the features. A port that the wiring leaves alone is done at once. */
export const shellPorts: ShellPorts = {
  ...quietSettings,
};

export function bindShellPorts(ports: Partial<ShellPorts>): void {
  Object.assign(shellPorts, ports);
}
