/*
 * Checks when an account store goes back to its first state.
 */
import { expect, it } from "vitest";
import { createAccountStore } from "./accountStore";
import { beginStay, endStay } from "./stay";

it("keeps what was read before the session was found, and forgets everything at the sign-out", () => {
  const useStore = createAccountStore(() => ({ names: ["nobody"] }));
  beginStay("");
  useStore.setState({ names: ["anna"] });
  // Here one stay follows another without a sign-out, so nothing is reset.
  beginStay("anna");
  expect(useStore.getState().names).toEqual(["anna"]);
  endStay();
  expect(useStore.getState().names).toEqual(["nobody"]);
});
