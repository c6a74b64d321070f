// `npm run looks` draws every scene of tests/looks/ into .build/looks/ and reports what it found there;
// `npm run looks -- settings` does so for the files whose name holds the word.
import { mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { runInBrowser } from "./lib/browser.mjs";
import { root } from "./lib/commands.mjs";
import { setUp } from "./lib/setUp.mjs";

/**
 * The keys must equal the `kind` of the findings: a finding of another kind appears in no section.
 * Their order is that of the report.
 */
const KINDS = {
  "cut text": "Cut texts",
  "small target": "Touch targets under 44 points",
  "no name": "Controls without a name",
  "screen reader": "Faults for screen readers (axe-core)",
  "weak contrast": "Weak contrast (under 4.5:1; large type under 3:1)",
};
const SCENES_NAMED = 3;

const [, , ...args] = process.argv;
/**
 * Options alone, such as --workers=2, still run every file; a leading word narrows the choice.
 */
const isWhole = args.length === 0 || args[0].startsWith("-");

const folder = join(root, ".build", "looks");
const findingsFolder = join(folder, "findings");
const unique = (values) => [...new Set(values)];

/** What the forms have in common, as "console small". */
function commonTraits(forms) {
  // "console small dark" and "console small light" give "console small"; forms that share no word
  // give "any form".
  const [first, ...others] = forms.map((form) => form.split(" "));
  return first.filter((trait) => others.every((traits) => traits.includes(trait))).join(" ") || "any form";
}

/**
 * Takes at least one sighting, all of one subject. The detail shown is the first one's, even if
 * others differ.
 */
function entry(sightings) {
  const [{ subject, detail }] = sightings;
  const scenes = unique(sightings.map(({ scene }) => scene));
  // With five scenes, three are named and "and 2 more" follows.
  const more = scenes.length > SCENES_NAMED ? ` and ${scenes.length - SCENES_NAMED} more` : "";
  const where = `${commonTraits(sightings.map(({ form }) => form))}; ${scenes.slice(0, SCENES_NAMED).join(", ")}`;
  return `  ${subject}${detail ? `: ${detail}` : ""} (${where}${more})`;
}

function section(title, findings) {
  // The heading counts subjects, so one subject found in ten scenes counts once.
  const subjects = unique(findings.map(({ subject }) => subject)).sort();
  const entries = subjects.map((subject) => entry(findings.filter((finding) => finding.subject === subject)));
  return [`${title}: ${subjects.length}`, ...entries].join("\n");
}

function unseenRoutesSection(walks) {
  const [first = [], ...others] = walks.map(({ unseenRoutes }) => unseenRoutes);
  // A route counts as unseen only if every walk missed it, since each walk may visit different
  // ones.
  const unseen = first.filter((route) => others.every((routes) => routes.includes(route)));
  return [`Routes without a scene: ${unseen.length}`, ...unseen.map((route) => `  ${route}`)].join("\n");
}

function writeReport() {
  // Runs in the exit handler, where nothing asynchronous would finish, so all reading and writing
  // here is synchronous.
  const walks = readdirSync(findingsFolder).map((name) =>
    JSON.parse(readFileSync(join(findingsFolder, name), "utf8")),
  );
  const findings = walks.flatMap((walk) => walk.findings);
  const sections = Object.entries(KINDS).map(([kind, title]) =>
    section(
      title,
      findings.filter((finding) => finding.kind === kind),
    ),
  );
  // After a partial run, the routes of the files left out would be listed as lacking a scene.
  if (isWhole) sections.push(unseenRoutesSection(walks));
  const report = sections.join("\n\n");
  writeFileSync(join(folder, "report.txt"), `${report}\n`);
  console.log(`\n${report}\n\nThe sheets and this report are in .build/looks/.`);
}

await setUp();
// The report reads every file in this folder, so findings of an earlier run would be mixed in.
rmSync(findingsFolder, { recursive: true, force: true });
mkdirSync(findingsFolder, { recursive: true });
// A walk that fails ends this process; what the others have found is still worth reading.
process.on("exit", writeReport);
await runInBrowser("looks", args);
