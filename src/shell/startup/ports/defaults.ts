import { create, type StoreApi } from "../../../platform/store";

export type Stop = () => void;

/** Any store whose state has at least these members. Read it in a view with `useStore`. */
export type ReadableStore<State> = Pick<StoreApi<State>, "getState" | "getInitialState" | "subscribe">;

export const nothing = () => undefined;
export const nothingLater = async () => undefined;
export const nothingToStop = (): Stop => nothing;

export function unchanging<State>(state: State): ReadableStore<State> {
  return create<State>()(() => state);
}
