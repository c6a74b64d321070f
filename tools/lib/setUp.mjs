import { createHash } from "node:crypto";
import { existsSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { fail, findOnPath, root, run } from "./commands.mjs";

const OLDEST_NODE = { major: 20, minor: 19 };

/** Holds the digest of the lock file from which node_modules was installed. */
const installStamp = join(root, "node_modules", ".installed-from");

function requireNode() {
  const [major, minor] = process.versions.node.split(".").map(Number);
  if (major > OLDEST_NODE.major || (major === OLDEST_NODE.major && minor >= OLDEST_NODE.minor)) return;
  fail(
    `Zuna needs Node ${OLDEST_NODE.major}.${OLDEST_NODE.minor} or newer; this is ${process.versions.node}.`,
  );
}

async function installPackages() {
  const digest = createHash("sha256")
    .update(readFileSync(join(root, "package-lock.json")))
    .digest("hex");
  if (existsSync(installStamp) && readFileSync(installStamp, "utf8") === digest) return;
  if (!findOnPath("npm", "npm.cmd")) fail("npm is not on the PATH; install it together with Node.");

  console.log("Installing packages…");
  const installed = await run("npm", ["ci", "--include=dev", "--no-audit", "--no-fund", "--loglevel=error"]);
  if (!installed) fail("The packages could not be installed; npm says why above.");
  writeFileSync(installStamp, digest);
}

export async function setUp() {
  requireNode();
  await installPackages();
}
