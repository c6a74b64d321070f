/*
 * Checks in a real browser what the app lets other origins, and markup inside its own page, do. A
 * small server plays the foreign site and records the paths asked of it. The tests run their calls
 * inside a page and then compare the answers with what the backend, that server and the page's own
 * reports show. Both tests provoke reports on purpose and must empty the list at the end, or the
 * fixture would fail them.
 */
import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { test as base, expect } from "./fixture";

const test = base.extend<{ foreignSite: { origin: string; visits: string[] } }>({
  // On the loopback address too, so that the browser's own guard for local servers does not do the work.
  foreignSite: async ({}, use) => {
    const visits: string[] = [];
    // Any origin may read this server's answers, so a request that fails cannot be put down to the
    // foreign site refusing it.
    const server = createServer(({ url = "" }, response) => {
      visits.push(url);
      response.writeHead(200, { "content-type": "text/html", "access-control-allow-origin": "*" });
      // The inline icon keeps the browser from asking for one, which would appear among the
      // visits.
      response.end('<link rel="icon" href="data:,">');
    });
    await once(server.listen(0, "127.0.0.1"), "listening");
    await use({ origin: `http://127.0.0.1:${(server.address() as AddressInfo).port}`, visits });
    server.close();
    server.closeAllConnections();
  },
});

test("a page of another origin can neither call nor frame the app", async ({
  page,
  backend,
  foreignSite,
  problems,
}) => {
  const callFromPage = (email: string) =>
    page.evaluate(
      async ([origin, email]) => {
        // Needs no leave from the browser, so only the server can stop it.
        const body = JSON.stringify({ email, purpose: "signUp" });
        // The page cannot read the answer to a no-cors request, so the backend's latestCode tells
        // whether it had any effect.
        await fetch(`${origin}/api/auth.sendCode`, { method: "POST", mode: "no-cors", body });
        const read = await fetch(`${origin}/api/health`).then(
          ({ ok }) => ok,
          () => false,
        );
        const socket = new WebSocket(`${origin.replace("http", "ws")}/push?token=t`);
        const connected = await new Promise((resolve) => {
          socket.onopen = () => resolve(true);
          socket.onerror = () => resolve(false);
        });
        return { read, connected };
      },
      [backend.origin, email] as const,
    );
  async function framedTitle() {
    await page.evaluate(async (src) => {
      const frame = Object.assign(document.createElement("iframe"), { src });
      await new Promise((onload) => document.body.append(Object.assign(frame, { onload })));
    }, `${backend.origin}/?profile=framed`);
    return page.frames().at(-1)!.title();
  }

  await page.goto(backend.origin);
  // The same calls succeed from the app's own origin first, so their failure below is due to the
  // origin.
  expect(await callFromPage("own-page@example.com")).toEqual({ read: true, connected: true });
  expect(await backend.latestCode("own-page@example.com")).toMatch(/^\d{6}$/);
  expect(await framedTitle()).toContain("Zuna");

  await page.goto(foreignSite.origin);
  expect(await callFromPage("foreign-page@example.com")).toEqual({ read: false, connected: false });
  await expect(backend.latestCode("foreign-page@example.com")).rejects.toThrow("no code");
  expect(await framedTitle()).not.toContain("Zuna");
  await expect.poll(() => problems.join()).toContain("frame-ancestors");
  // Setting the length empties the very array that the fixture inspects afterwards.
  problems.length = 0;
});

test("markup that got into the app runs no script and reaches no other site", async ({
  page,
  foreignSite,
  problems,
}) => {
  await page.goto("/");
  const ran = await page.evaluate(async (origin) => {
    document.head.append(Object.assign(document.createElement("script"), { text: "window.ran = true" }));
    await Promise.allSettled([
      fetch(`${origin}/fetch`),
      import(`${origin}/script`),
      Object.assign(new Image(), { src: `${origin}/picture` }).decode(),
    ]);
    return "ran" in window;
  }, foreignSite.origin);
  expect([ran, foreignSite.visits]).toEqual([false, []]);
  // Closing the page first keeps a late report from arriving after the list is emptied.
  await page.close();
  problems.length = 0;
});
