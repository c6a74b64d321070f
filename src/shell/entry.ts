import { readSettings } from "../foundation/settings";
import { registerRootComponent } from "../platform/rootComponent";
import { App } from "./App";
import { loadAheadAfterFirstScreen } from "./startup/loadAhead";
import { setUpProcess } from "./startup/setUpProcess";

const MANIFEST = { name: "Tessamur", displayName: "Zuna" };

export function launchApp(): void {
  setUpProcess();
  loadAheadAfterFirstScreen();
  // A light first picture would dazzle whoever has chosen the dark look.
  void readSettings().then(() => registerRootComponent(MANIFEST, App));
}
