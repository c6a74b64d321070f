import { registerRootComponent } from "../platform/rootComponent";
import { App } from "./App";
import { loadAheadAfterFirstScreen } from "./startup/loadAhead";
import { setUpProcess } from "./startup/setUpProcess";

const MANIFEST = { name: "Tessamur", displayName: "Zuna" };

export function launchApp(): void {
  setUpProcess();
  loadAheadAfterFirstScreen();
  registerRootComponent(MANIFEST, App);
}
