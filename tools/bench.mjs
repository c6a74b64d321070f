// `npm run bench` runs every measurement; `npm run bench -- history` those whose file name holds the word.
// Either ends with a table of all figures.
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { runInBrowser } from "./lib/browser.mjs";
import { fail, root, run } from "./lib/commands.mjs";
import { setUp } from "./lib/setUp.mjs";

const word = process.argv[2] ?? "";
const chosen = (ending) =>
  readdirSync(join(root, "bench"))
    .filter((name) => name.endsWith(ending) && name.includes(word))
    .map((name) => `bench/${name}`);

const inNode = chosen(".bench.ts");
const inBrowser = chosen(".browser.ts");
if (inNode.length + inBrowser.length === 0) fail(`No measurement in bench/ is named "${word}".`);

const figuresFile = join(root, ".build", "figures.txt");
process.env.FIGURES_FILE = figuresFile;

function printTable() {
  const figures = readFileSync(figuresFile, "utf8");
  const count = (verdict) => figures.match(new RegExp(` (${verdict}) [\\d.]+ .*$`, "gm"))?.length ?? 0;
  const [missed, all] = [count("OVER|UNDER"), count("OVER|UNDER|within|reaches")];
  const minutes = Math.ceil(process.uptime() / 60);
  console.log(`\n${figures}\n${missed} of ${all} limits are missed. Measuring took ${minutes} min.`);
}

await setUp();
mkdirSync(join(root, ".build"), { recursive: true });
writeFileSync(figuresFile, "");
// A measurement that fails ends this process; what the others have found is still worth reading.
process.on("exit", printTable);

// Those in the browser run even if one in Node has failed.
const inNodeSucceeded =
  inNode.length === 0 ||
  (await run("vitest", ["run", "--mode", "bench", "--no-file-parallelism", ...inNode]));
if (inBrowser.length > 0) await runInBrowser("bench", [...inBrowser, "--workers=1"]);
if (!inNodeSucceeded) process.exit(1);
