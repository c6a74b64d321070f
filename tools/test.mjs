/*
 * Checks types and lint together, then runs vitest, then the browser tests, which --no-browser
 * leaves out.
 */
import { runInBrowser, runInFirefox } from "./lib/browser.mjs";
import { must, run } from "./lib/commands.mjs";
import { setUp } from "./lib/setUp.mjs";

await setUp();
await must(run("tsc", []), run("biome", ["ci", "--error-on-warnings"]));
console.log("Types and linter: clean.");
await must(run("vitest", ["run"]));
if (!process.argv.includes("--no-browser")) {
  await runInBrowser("e2e");
  await runInFirefox();
}
