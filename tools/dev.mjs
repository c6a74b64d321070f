/*
 * Serves the pages through Vite on the fixed port and passes the backend's paths on to a backend
 * started in the same process. The backend comes first, because the server's options need its
 * origin and its content security policy.
 */
import { randomUUID } from "node:crypto";
import { appPort, launchBackend, requireFreePort, stopOnSignal } from "./lib/backend.mjs";
import { root } from "./lib/commands.mjs";
import { setUp } from "./lib/setUp.mjs";
import { addressAt, announce } from "./lib/terminal.mjs";

const BACKEND_FOLDERS = "api|hub|rooms|blob|avatars|stickers|static|maps|u|test";
const BACKEND_PAGES = "push|web-auth|operator|cabinet|console|build-values\\.js";
const BACKEND_PATHS = `^/((${BACKEND_FOLDERS})/|(${BACKEND_PAGES})\\b)`;

await setUp();
await requireFreePort();
const backend = await launchBackend({ port: 0 });

/**
 * Imported only after setUp, which may have just installed Vite; a static import would fail in a
 * fresh checkout.
 */
const { createServer } = await import("vite");
const cspNonce = randomUUID();
const pages = await createServer({
  root,
  html: { cspNonce },
  server: {
    host: "127.0.0.1",
    port: appPort,
    strictPort: true,
    cors: false,
    headers: { "content-security-policy": backend.policyWith(cspNonce), "x-content-type-options": "nosniff" },
    proxy: { [BACKEND_PATHS]: { target: backend.origin, ws: true } },
  },
});
await pages.listen();

stopOnSignal(() => Promise.all([pages.close(), backend.stop()]));
announce(appPort, { Operator: addressAt(appPort) + backend.operatorPath });
