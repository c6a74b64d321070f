import { registerRootComponent } from "../platform/rootComponent";
import { setMissingRoutes } from "../routes/routes";
import { App } from "./App";
import { routesWithoutScreen } from "./navigation/tables/missingRoutes";
import { loadAheadAfterFirstScreen } from "./startup/loadAhead";
import { setUpProcess } from "./startup/setUpProcess";

const MANIFEST = { name: "Tessamur", displayName: "Zuna" };

export function launchApp(): void {
  setUpProcess();
  setMissingRoutes(routesWithoutScreen());
  loadAheadAfterFirstScreen();
  registerRootComponent(MANIFEST, App);
}
