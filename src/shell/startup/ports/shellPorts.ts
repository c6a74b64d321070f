import { type CallPorts, quietCalls } from "./calls";
import { type LocationPorts, quietLocation } from "./location";
import { type MediaPorts, quietMedia } from "./media";
import { type MessagingPorts, quietMessaging } from "./messaging";
import { type PeoplePorts, quietPeople } from "./people";
import { quietSecurity, type SecurityPorts } from "./security";

export type ShellPorts = MessagingPorts &
  PeoplePorts &
  MediaPorts &
  CallPorts &
  LocationPorts &
  SecurityPorts;

/** What the shell starts, stops and watches. A port that the wiring leaves alone is done at once. */
export const shellPorts: ShellPorts = {
  ...quietMessaging,
  ...quietPeople,
  ...quietMedia,
  ...quietCalls,
  ...quietLocation,
  ...quietSecurity,
};

export function bindShellPorts(ports: Partial<ShellPorts>): void {
  Object.assign(shellPorts, ports);
}
