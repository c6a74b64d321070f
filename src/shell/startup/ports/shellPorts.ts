import { type PeoplePorts, quietPeople } from "./people";
import { quietSecurity, type SecurityPorts } from "./security";
import { quietSettings, type SettingsPorts } from "./settings";

export type ShellPorts = PeoplePorts & SecurityPorts & SettingsPorts;

/** What the shell starts, stops and watches in the features. A port that the wiring leaves alone is done at once. */
export const shellPorts: ShellPorts = {
  ...quietPeople,
  ...quietSecurity,
  ...quietSettings,
};

export function bindShellPorts(ports: Partial<ShellPorts>): void {
  Object.assign(shellPorts, ports);
}
