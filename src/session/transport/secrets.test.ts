/*
 * Signs a scripted phone in and then searches what it has written for tokens and other secrets.
 * One test searches a dump of the key-value storage, before and after a restart that finds an
 * unsealed token there. The other makes calls fail against a real local server, passes the errors
 * to console, diagnostics log and analytics, and searches all three.
 */
import { once } from "node:events";
import { createServer, type RequestListener } from "node:http";
import type { AddressInfo } from "node:net";
import { inspect } from "node:util";
import { expect, it, onTestFinished, vi } from "vitest";
import { startPhone } from "../../../tests/support/phone";
import { PRIMARY_ORIGIN, scriptedPhone } from "../../../tests/support/scriptedPhone";

/** All that a console would show to somebody who unfolds everything. */
const unfolded = (value: unknown) => inspect(value, { depth: null, showHidden: true, maxStringLength: null });

it("leaves no token where a copy of the storage shows it, not even one that an earlier version kept there", async () => {
  const load = async () => ({
    ...(await import("../../platform/keyValueStore")),
    ...(await import("./tokenStorage")),
  });
  const phone = await scriptedPhone({ load });
  await phone.signIn("anna");
  expect(unfolded(phone.testPlatform.kv.dump())).not.toMatch(/access-anna|refresh-anna/);

  // The sealed token goes first, so that the restarted phone can only get its session from the
  // plain item put under the same key. The start must both accept that item and leave no readable
  // copy of it.
  await phone.removeAccessToken();
  await phone.setItem("accessToken", "access-anna");
  const updated = await startPhone(phone.name, { load });
  expect(updated.auth()).toMatchObject({ user: { id: "anna" }, accessToken: "access-anna" });
  expect(await updated.readAccessToken()).toBe("access-anna");
  expect(unfolded(updated.testPlatform.kv.dump())).not.toContain("access-anna");
});

// The second listener answers 401 to the calls and 500 to the refresh that a 401 sets off, so
// those errors come by way of the refresh.
it.each<[string, RequestListener]>([
  ["a refusal", (_, response) => response.writeHead(500).end()],
  ["a failed refresh", ({ url }, response) => response.writeHead(url?.includes("refresh") ? 500 : 401).end()],
  ["a broken connection", ({ socket }) => socket.destroy()],
])("keeps the secrets of a call out of console, log and analytics after %s", async (_, listener) => {
  const phone = await scriptedPhone({
    build: { APPMETRICA_API_KEY: "key" },
    load: async () => ({
      ...(await import("../../foundation/diagnostics/analytics")),
      ...(await import("../../foundation/diagnostics/diagLog")),
    }),
  });
  await phone.signIn("anna");

  // A real server: the errors of a real connection hold far more than scripted ones.
  const server = createServer(listener).listen(0, "127.0.0.1");
  await once(server, "listening");
  onTestFinished(() => server.close().closeAllConnections());
  phone.testPlatform.http.answer(null);
  phone.testPlatform.network.route(
    PRIMARY_ORIGIN,
    `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
  );

  // The spy keeps the output off the real console and records the arguments, which are searched
  // below.
  const printed = vi.spyOn(console, "error").mockImplementation(() => undefined);
  onTestFinished(() => printed.mockRestore());
  onTestFinished(phone.initDiagLog());
  phone.setDiagLogEnabled(true);
  phone.initAnalytics();

  // One secret travels in a body and the other in the query, since an error may carry either.
  const calls = [
    phone.apiTransport.post("/api/account.deletePin", { password: "anna's password" }),
    phone.apiTransport.get("/api/auth.getLoginTokenStatus", { params: { state: "anna-state" } }),
  ];
  // A call that succeeds fails the test here, because expect.unreachable throws.
  for (const outcome of await Promise.allSettled(calls)) {
    const error = outcome.status === "rejected" ? outcome.reason : expect.unreachable();
    // The error is printed both bare and inside an object, as a logger may unfold the two
    // differently.
    console.error("[test] the call failed:", error, { error });
    phone.trackFatal(error, false);
  }
  phone.flushDiagLog();

  for (const written of [
    printed.mock.calls,
    phone.testPlatform.diagLog.lines,
    phone.testPlatform.analytics.log,
  ]) {
    // Each output must first show that the failure was written at all; an empty log would pass the
    // search for secrets below.
    expect(unfolded(written)).toMatch(/status code|socket hang up/);
    expect(unfolded(written)).not.toMatch(/access-anna|refresh-anna|anna's password|anna-state/);
  }
});
