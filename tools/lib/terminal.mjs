// Importing styleText by name would stop Node 18, which lacks it, before it says which Node is needed.
import util from "node:util";

const CODE_LINE = /^code (\d+) for (.+), purpose (.+)$/;

const styled = (styles, text) =>
  process.stdout.isTTY && process.stdout.hasColors() ? util.styleText(styles, text) : text;

/** Passkeys work under a host's name only, not under its number. */
export const addressAt = (port) => `http://localhost:${port}`;

/** `more` holds further addresses, by their label. */
export function announce(port, more = {}) {
  const app = addressAt(port);
  const rows = Object.entries({ "One phone": `${app}/`, "Two phones": `${app}/?beside=second`, ...more });
  const width = Math.max(...rows.map(([label]) => label.length));
  const lines = [
    styled("bold", "Zuna is running."),
    "",
    ...rows.map(([label, address]) => `${label.padEnd(width)}   ${styled("cyan", address)}`),
    "",
    "Nothing is mailed: the codes appear here. Ctrl-C stops it.",
  ];
  console.log(`\n${lines.map((line) => line && `  ${line}`).join("\n")}\n`);
}

/** A code is what a person looks here for, so it stands out. */
export function printLogLine(line) {
  const [, code, address, purpose] = CODE_LINE.exec(line) ?? [];
  if (!code) return console.log(line);
  console.log(`  ▶ code ${styled(["bold", "inverse"], code)} for ${address}, purpose ${purpose}\n`);
}
