import { installSquareCorners, OwnCorners, setSquareCorners } from "../../platform/squareCorners";

/** The console look has no rounding at all, like the terminal that it is named after. */
export const CONSOLE_MAX_RADIUS = 0;

/** Keeps what must stay round, such as a video note, round in the console look too. */
export const KeepRound = OwnCorners;

let consoleChrome = false;

export function installConsoleChrome(): void {
  installSquareCorners();
}

export function setConsoleChrome(on: boolean): void {
  consoleChrome = on;
  setSquareCorners(on);
}

export function isConsoleChrome(): boolean {
  return consoleChrome;
}
