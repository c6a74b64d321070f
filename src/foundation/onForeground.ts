import { AppState } from "react-native";

/** Calls the listener at every return of the app to the foreground, until the returned function is called. */
export function onForeground(listener: () => void): () => void {
  const subscription = AppState.addEventListener("change", (state) => {
    if (state === "active") listener();
  });
  return () => subscription.remove();
}
