import { shared } from "./shared";

// The phone's back button is the browser's. react-native-web's BackHandler only logs an error.
type Handler = () => boolean | null | undefined;
const handlers = shared<Handler[]>("back", () => []);

function onBack() {
  for (const h of [...handlers].reverse()) if (h()) return history.pushState(null, "");
  BackHandler.exitApp();
}
export const BackHandler = {
  exitApp: () => history.back(),
  addEventListener(_: "hardwareBackPress", handler: Handler) {
    if (handlers.push(handler) === 1) {
      history.pushState(null, "");
      addEventListener("popstate", onBack);
    }
    return {
      remove() {
        const at = handlers.indexOf(handler);
        if (at >= 0) handlers.splice(at, 1);
        if (!handlers.length) removeEventListener("popstate", onBack);
      },
    };
  },
};
