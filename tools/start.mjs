/*
 * Builds the pages and hands them to a backend, which is stopped on a signal.
 */
import { join } from "node:path";
import { appPort, launchBackend, requireFreePort, stopOnSignal } from "./lib/backend.mjs";
import { must, root, run } from "./lib/commands.mjs";
import { buildBesideEarlier } from "./lib/earlierBuilds.mjs";
import { setUp } from "./lib/setUp.mjs";
import { addressAt, announce } from "./lib/terminal.mjs";

const pages = join(root, ".build/app");

await setUp();
// Asked before the build, so that a taken port costs no build time.
await requireFreePort();
// Vite writes to .build/latest, while the backend gets .build/app.
await buildBesideEarlier(join(root, ".build/latest"), pages, () =>
  must(run("vite", ["build", "--outDir", ".build/latest", "--logLevel", "warn"])),
);
const backend = await launchBackend({ port: appPort, pages });
stopOnSignal(() => backend.stop());
announce(appPort, { Operator: addressAt(appPort) + backend.operatorPath });
