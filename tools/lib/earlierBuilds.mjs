import { cpSync, existsSync, readdirSync, rmSync, statSync } from "node:fs";
import { join } from "node:path";

const KEPT_MS = 30 * 24 * 60 * 60 * 1000;

/**
 * Runs a build into `built`, and serves it from `served` together with the hashed files of earlier builds: a page that
 * was open before an update still asks for its own scripts. They go 30 days after they were replaced.
 */
export async function buildBesideEarlier(built, served, build) {
  const serve = () => cpSync(built, served, { recursive: true });
  // A copy is dated anew, so what is replaced now counts from today.
  if (existsSync(built)) serve();
  await build();
  serve();
  const hashedFiles = join(served, "assets");
  for (const name of readdirSync(hashedFiles)) {
    const path = join(hashedFiles, name);
    if (Date.now() - statSync(path).mtimeMs > KEPT_MS) rmSync(path);
  }
}
