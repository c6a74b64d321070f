import { cpSync } from "node:fs";
import { join } from "node:path";
import { fail, findOnPath, isExecutable, must, root, run } from "./commands.mjs";

const MAC_CHROME = "/Applications/Google Chrome.app/Contents/MacOS/Google Chrome";
const MAC_FIREFOX = "/Applications/Firefox.app/Contents/MacOS/firefox";

/** With an emoji font each: without one, reactions are empty boxes. */
const INSTALL_COMMANDS = {
  "apt-get": ["update -qq", "install -y -qq chromium fonts-noto-color-emoji"],
  dnf: ["install -y chromium google-noto-color-emoji-fonts"],
  pacman: ["-S --noconfirm --needed chromium noto-fonts-emoji"],
  apk: ["add chromium font-noto-emoji"],
};

const ADVICE = "install Chromium, or set CHROMIUM to the path of a Chromium or Chrome";

function findChromium() {
  const onPath = findOnPath("chromium", "chromium-browser", "google-chrome", "google-chrome-stable");
  return onPath ?? [MAC_CHROME].find(isExecutable);
}

async function installChromium() {
  const manager = Object.keys(INSTALL_COMMANDS).find((name) => findOnPath(name));
  if (!manager) fail(`There is no Chromium and no known package manager here: ${ADVICE}.`);

  console.log(`Installing Chromium with ${manager}…`);
  const asRoot = process.getuid?.() === 0 ? [] : ["sudo", "-n"];
  for (const words of INSTALL_COMMANDS[manager]) {
    const [command, ...args] = [...asRoot, manager, ...words.split(" ")];
    await run(command, args, { DEBIAN_FRONTEND: "noninteractive" });
  }
  return findChromium() ?? fail(`${manager} could not install Chromium: ${ADVICE}.`);
}

async function requireChromium() {
  const chosen = process.env.CHROMIUM;
  if (!chosen) return findChromium() ?? (await installChromium());
  return isExecutable(chosen) ? chosen : fail(`CHROMIUM is set to ${chosen}, which cannot be run.`);
}

/** Playwright would look for a word in the whole path, the checkout's own name included. */
function namingFiles(folder, args) {
  const firstOption = args.findIndex((arg) => arg.startsWith("-"));
  const wordCount = firstOption === -1 ? args.length : firstOption;
  return args.map((arg, index) => (index < wordCount && !arg.includes("/") ? `${folder}/[^/]*${arg}` : arg));
}

/** Built together, the app would share its modules with the tests' harness page, in hundreds of small files. */
export async function buildPages() {
  // Without the bypass, Vite would refuse to build twice at a time.
  const build = (PAGE_TO_BUILD, folder) =>
    run("vite", ["build", "--bypass-lock", "--outDir", folder, "--logLevel", "warn"], { PAGE_TO_BUILD });
  await must(build("index.html", ".build/tested"), build("tests/e2e/harness/index.html", ".build/harness"));
  cpSync(join(root, ".build/harness"), join(root, ".build/tested"), { recursive: true });
}

/** Needs the built pages. Playwright drives only a Firefox of its own, so this test drives the installed one by itself. */
export async function runInFirefox() {
  const FIREFOX = findOnPath("firefox-esr", "firefox") ?? [MAC_FIREFOX].find(isExecutable);
  if (!FIREFOX) return console.log("There is no Firefox here, so the test in Firefox is left out.");
  await must(run("playwright", ["test", "--project=firefox"], { FIREFOX }));
}

/**
 * Builds the app and the harness page, and runs one project of playwright.config.ts. Words before the first
 * option choose the files whose name holds one.
 */
export async function runInBrowser(project, args = []) {
  const CHROMIUM = await requireChromium();
  await buildPages();
  const chosen = namingFiles(`tests/${project}`, args);
  await must(run("playwright", ["test", ...chosen, `--project=${project}`], { CHROMIUM }));
}
