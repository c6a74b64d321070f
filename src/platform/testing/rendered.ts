import { act } from "react";

/** Does what the device would do by itself; in a component test, React has caught up when it returns. */
export function rendered<Result>(change: () => Result): Result {
  if (!Reflect.get(globalThis, "IS_REACT_ACT_ENVIRONMENT")) return change();
  let result: Result | undefined;
  act(() => {
    result = change();
  });
  return result as Result;
}
