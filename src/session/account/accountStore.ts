import { create, type StoreApi, type UseBoundStore } from "../../platform/store";
import { onSignOut } from "./stay";

/**
 * For what the app knows of the account only as long as that is signed in. When the stay ends, the store is again as it
 * was at first.
 */
export function createAccountStore<State>(
  newState: (set: StoreApi<State>["setState"], get: () => State) => State,
): UseBoundStore<StoreApi<State>> {
  const store = create<State>()(newState);
  onSignOut(() => store.setState(store.getInitialState(), true));
  return store;
}
