import { join } from "node:path";
import { appPort, launchBackend, requireFreePort, stopOnSignal } from "./lib/backend.mjs";
import { must, root, run } from "./lib/commands.mjs";
import { setUp } from "./lib/setUp.mjs";
import { addressAt, announce } from "./lib/terminal.mjs";

const pages = join(root, ".build/app");

await setUp();
await requireFreePort();
await must(run("vite", ["build", "--outDir", pages, "--logLevel", "warn"]));
const backend = await launchBackend({ port: appPort, pages });
stopOnSignal(() => backend.stop());
announce(appPort, { Operator: addressAt(appPort) + backend.operatorPath });
