/*
 * Checks, against a scripted server, what chat requests report and what they send. Each test
 * starts its own phone.
 */
import { expect, it, vi } from "vitest";
import { ok, scriptedPhone } from "../../tests/support/scriptedPhone";

const start = () =>
  scriptedPhone({
    // Both modules come from one load, because the sink set in `pts` must be the one that
    // `chatApi` reports to.
    load: async () => ({ ...(await import("./chatApi")), ...(await import("../session/transport/pts")) }),
  });

it("reports where the update log stands after a change, if the answer tells", async () => {
  const { chatApi, server, setPtsSink } = await start();
  const sink = vi.fn();
  setPtsSink(sink);
  // The second answer has no `pts` and must not call the sink, so three changes give two reports.
  server.on("chat.readHistory", ok({ pts: "7" }), ok({}));
  server.on("chat.importInvite", ok({ conversationId: "club", pts: "8" }));

  await chatApi.readHistory("chat", "2026-01-01T00:00:00.000Z");
  await chatApi.readHistory("chat", "2026-01-02T00:00:00.000Z");
  expect(await chatApi.importInvite("token")).toMatchObject({ conversationId: "club" });
  expect(sink.mock.calls).toEqual([["7"], ["8"]]);
});

it("tells the server only the address of a pinned message", async () => {
  const { chatApi, server } = await start();
  // The target deliberately carries more than an address, as a whole message would.
  const message = { senderId: "anna", msgId: "m1", body: "a secret" };
  await chatApi.updatePinnedMessage("chat", message, "all", true);
  const sent = JSON.stringify(server.calls("chat.updatePinnedMessage"));
  expect(sent).toContain("m1");
  expect(sent).not.toContain("secret");
});
