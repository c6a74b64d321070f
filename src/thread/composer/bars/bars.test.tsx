/*
 * Checks which block, if any, rules the composer, and which step the contact gate offers.
 */
import { fireEvent, screen } from "@testing-library/react";
import { expect, it, vi } from "vitest";
import { renderThemed } from "../../../../tests/support/renderThemed";
import { SafeAreaProvider } from "../../../platform/safeArea";
import { ContactGateBar } from "./ContactGateBar";
import { composerBlock } from "./composerBlock";

// The restriction runs until 1000 ms: at 999 it holds, at 1000 it is over. The first row has both
// reasons at once, and the closed group wins. undefined means that composerBlock returned null.
it.each([
  ["a closed group, before any restriction", { closed: true }, "messageSend", 999, "closedGroup"],
  ["a running restriction", {}, "messageSend", 999, "messageSendRestricted"],
  ["no restriction that has just ended", {}, "messageSend", 1000, undefined],
  ["no restriction of another kind", undefined, "chatCreate", 999, undefined],
] as const)("the composer is blocked by %s", (_, conversation, kind, now, block) => {
  expect(composerBlock(conversation, [{ kind, until: new Date(1000).toISOString() }], now)?.kind).toBe(block);
});

// The last column lists the calls that onAction should get.
it.each([
  ["accept", false, [["accept"]]],
  ["requestSent", false, []],
  ["invite", true, []],
] as const)("the gate at %s, peer deleted: %s, offers %j", (action, deleted, offered) => {
  const onAction = vi.fn();
  renderThemed(
    <SafeAreaProvider>
      <ContactGateBar action={action} deleted={deleted} onAction={onAction} />
    </SafeAreaProvider>,
  );
  // Clicks whatever buttons there are, so an unexpected one shows up as an extra call, and no
  // button gives an empty list.
  for (const button of screen.queryAllByRole("button")) fireEvent.click(button);
  expect(onAction.mock.calls).toEqual(offered);
});
