// `npm run bench` runs every measurement; `npm run bench -- history` those whose file name holds the word.
import { readdirSync } from "node:fs";
import { join } from "node:path";
import { runInBrowser } from "./lib/browser.mjs";
import { fail, must, root, run } from "./lib/commands.mjs";
import { setUp } from "./lib/setUp.mjs";

const word = process.argv[2] ?? "";
const chosen = (ending) =>
  readdirSync(join(root, "bench"))
    .filter((name) => name.endsWith(ending) && name.includes(word))
    .map((name) => `bench/${name}`);

const inNode = chosen(".bench.ts");
const inBrowser = chosen(".browser.ts");
if (inNode.length + inBrowser.length === 0) fail(`No measurement in bench/ is named "${word}".`);

await setUp();
if (inNode.length > 0)
  await must(run("vitest", ["run", "--mode", "bench", "--no-file-parallelism", ...inNode]));
if (inBrowser.length > 0) await runInBrowser("bench", [...inBrowser, "--workers=1"]);
