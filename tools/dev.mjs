import { appPort, launchBackend, requireFreePort, stopOnSignal } from "./lib/backend.mjs";
import { root } from "./lib/commands.mjs";
import { setUp } from "./lib/setUp.mjs";
import { announce } from "./lib/terminal.mjs";

const BACKEND_PATHS = "^/(api/|hub/|push\\b|blob/|avatars/|stickers/|static/|test/|web-auth|build-values\\.js)";

await setUp();
await requireFreePort();
const backend = await launchBackend({ port: 0 });

const { createServer } = await import("vite");
const pages = await createServer({
  root,
  server: {
    host: "127.0.0.1",
    port: appPort,
    strictPort: true,
    proxy: { [BACKEND_PATHS]: { target: backend.origin, ws: true } },
  },
});
await pages.listen();

stopOnSignal(() => Promise.all([pages.close(), backend.stop()]));
announce(appPort);
