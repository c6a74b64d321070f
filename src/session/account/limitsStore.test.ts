/*
 * Checks that hydrating the limits store shows the stored limits only if the stay in which the
 * read began still lasts.
 */
import { expect, it } from "vitest";
import { setAccountItem, setActiveAccount } from "./accountScope";
import { useLimitsStore } from "./limitsStore";
import { beginStay, endStay } from "./stay";

it("brings the stored limits back, unless a sign-out came during the read", async () => {
  const { hydrate } = useLimitsStore.getState();
  await setActiveAccount("anna");
  await setAccountItem("account.limits", '{"forwardMaxChats":9}');

  const overtaken = hydrate();
  // The stay ends with the read under way; hydrate still resolves, but shows nothing.
  endStay();
  await overtaken;
  expect(useLimitsStore.getState().limits).toBeNull();

  beginStay("anna");
  await hydrate();
  expect(useLimitsStore.getState().limits).toEqual({ forwardMaxChats: 9 });
});
