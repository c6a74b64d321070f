import { registerRootComponent } from "../platform/rootComponent";
import { App } from "./App";
import { routesWithoutScreen } from "./navigation/tables/missingRoutes";
import { setMissingRoutes } from "./routes";
import { setUpProcess } from "./startup/setUpProcess";

const MANIFEST = { name: "Tessamur", displayName: "Zuna" };

export function launchApp(): void {
  setUpProcess();
  setMissingRoutes(routesWithoutScreen());
  registerRootComponent(MANIFEST, App);
}
