/*
 * Checks the Node version, then installs the packages unless the stamp shows that the present lock
 * file is already installed. Either step ends the process when it fails, so callers need no check
 * of their own.
 */
import { createHash } from "node:crypto";
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { fail, findOnPath, root, run } from "./commands.mjs";

/** Holds the digest of the lock file from which node_modules was installed. */
const installStamp = join(root, "node_modules", ".installed-from");

/** Outside the bundler's range npm would leave out its binary without a word. */
function requireNode() {
  const { node } = process.versions;
  const [major, minor] = node.split(".").map(Number);
  // For example, 20.19, 22.12 and 23.0 pass, while 20.18, 21.7 and 22.11 do not.
  if ((major === 20 && minor >= 19) || (major === 22 && minor >= 12) || major > 22) return;
  fail(`Zuna needs Node 20.19 or a later 20, or 22.12 or newer; this is ${node}.`);
}

async function installPackages() {
  const digest = createHash("sha256")
    .update(readFileSync(join(root, "package-lock.json")))
    .digest("hex");
  // The stamp lies inside node_modules, so deleting that folder also leads to a new install.
  if (existsSync(installStamp) && readFileSync(installStamp, "utf8") === digest) return;
  if (!findOnPath("npm", "npm.cmd")) fail("npm is not on the PATH; install it together with Node.");

  console.log("Installing packages…");
  const installed = await run("npm", ["ci", "--include=dev", "--no-audit", "--no-fund", "--loglevel=error"]);
  if (!installed) fail("The packages could not be installed; npm says why above.");
  // Written only after success, so a failed install is tried again at the next start.
  writeFileSync(installStamp, digest);
}

export async function setUp() {
  requireNode();
  await installPackages();
}
