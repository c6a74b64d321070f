import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdirSync, mkdtempSync, rmSync } from "node:fs";
import { join, resolve } from "node:path";
import { pathToFileURL } from "node:url";
import { build } from "vite";
import type { RunningBackend } from "../../backend/server";
import type { BackendOptions } from "../../backend/settings";

/** The process ends with its parent, and stops in good order on SIGTERM. */
const MAIN = `
  const { startBackend } = await import(process.argv[1]);
  const { stop, ...addresses } = await startBackend(JSON.parse(process.argv[2]));
  process.on("SIGTERM", () => stop().then(() => process.exit()));
  process.on("disconnect", () => process.exit());
  process.on("message", () => process.send(process.cpuUsage()));
  process.send(addresses);`;

export interface ServerProcess extends RunningBackend {
  /** Gives the server no chance to finish anything. */
  kill(): Promise<void>;
  /** The processor time that it has used so far. */
  cpuMs(): Promise<number>;
}

export type BundledBackend = Awaited<ReturnType<typeof bundleBackend>>;

/** Bundles the backend as `npm start` does, to run it in processes of its own. */
export async function bundleBackend() {
  // Inside the project, where the bundle finds its packages.
  mkdirSync(".build", { recursive: true });
  const outDir = resolve(mkdtempSync(".build/server-"));
  await build({ configFile: false, logLevel: "warn", build: { ssr: "backend/server.ts", outDir } });
  const bundle = pathToFileURL(join(outDir, "server.js")).href;

  async function start(options: BackendOptions): Promise<ServerProcess> {
    const child = spawn(
      process.execPath,
      ["--input-type=module", "-e", MAIN, bundle, JSON.stringify(options)],
      {
        stdio: ["ignore", "inherit", "inherit", "ipc"],
      },
    );
    const exited = once(child, "exit");
    const [addresses] = await Promise.race([once(child, "message"), exited]);
    if (!addresses?.origin) throw new Error("the server did not start");

    async function end(signal: NodeJS.Signals) {
      child.kill(signal);
      await exited;
    }
    return {
      ...addresses,
      stop: () => end("SIGTERM"),
      kill: () => end("SIGKILL"),
      async cpuMs() {
        child.send("cpu");
        const [{ user, system }] = await once(child, "message");
        return (user + system) / 1000;
      },
    };
  }

  return { start, remove: () => rmSync(outDir, { recursive: true }) };
}
