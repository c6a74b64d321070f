import { test } from "vitest";
import { fromMarkdown } from "../src/content/markdown/fromMarkdown";
import { tokenize } from "../src/content/markdown/tokenize";
import { MAX_MESSAGE_LENGTH, MAX_MESSAGE_PARTS } from "../src/content/split/limits";
import { splitRichText } from "../src/content/split/split";
import { medianMs, report } from "./report";

const LONGEST_DRAFT = MAX_MESSAGE_LENGTH * MAX_MESSAGE_PARTS;

/** A quarter of a frame: the draft is tokenized at every keystroke, and has yet to be drawn. */
const KEYSTROKE_BUDGET_MS = 4;

/** Eight times the text takes 8 times as long when the work is linear, and 64 times when it is quadratic. */
const GROWTH_FACTOR = 8;
const GROWTH_LIMIT = 20;

const ORDINARY =
  "Привет! Завтра **в десять** у входа, __не опаздывай__. Схема: https://example.org/map?id=42, " +
  "а список — [здесь](https://example.org/list).\n> Возьми паспорт и ~~зонт~~ воду.\n\n```js\nlet x = 1;\n```\n";

/** Every opener searches for a close that is not there: quadratic, if the searches are repeated. */
const UNCLOSED_DRAFTS = {
  'only "["': "[",
  'only "**"': "**",
  'only "`"': "`",
  "links that never close": "[a](b",
  "openers that never close": " __a \u200b++b",
};

/** As many tokens as a draft can have. */
const DENSE_DRAFTS = {
  "pairs nested four deep": "**__~~++a++~~__** ",
  "one-letter links": "[a](b)",
  addresses: "www.a ",
  "literal breaks": "*\u200b",
  "quote lines": "> a\n",
  "fence lines": "```\n",
};

const fill = (pattern: string, length = LONGEST_DRAFT) => "".padEnd(length, pattern);

async function warmMedianMs(run: () => unknown): Promise<number> {
  await medianMs(20, run);
  return medianMs(41, run);
}

function tokenizeMs(draft: string): Promise<number> {
  return warmMedianMs(() => tokenize(draft));
}

test("tokenizing the longest draft", { timeout: 120_000 }, async () => {
  const drafts = { "an ordinary draft": ORDINARY, ...UNCLOSED_DRAFTS, ...DENSE_DRAFTS };
  for (const [name, pattern] of Object.entries(drafts)) {
    const value = await tokenizeMs(fill(pattern));
    report({
      what: `tokenize ${LONGEST_DRAFT} units: ${name}`,
      value,
      unit: "ms",
      limit: KEYSTROKE_BUDGET_MS,
    });
  }
});

test("tokenizing ever more unclosed syntax", { timeout: 120_000 }, async () => {
  for (const [name, pattern] of Object.entries(UNCLOSED_DRAFTS)) {
    const longer = await tokenizeMs(fill(pattern, LONGEST_DRAFT * GROWTH_FACTOR));
    const value = longer / (await tokenizeMs(fill(pattern)));
    report({
      what: `tokenize ${GROWTH_FACTOR} times as much: ${name}`,
      value,
      unit: "times",
      limit: GROWTH_LIMIT,
    });
  }
});

test("preparing the longest draft for sending", async () => {
  const draft = fill(ORDINARY);
  const value = await warmMedianMs(() => splitRichText(fromMarkdown(draft)));
  report({ what: `read and split ${LONGEST_DRAFT} units of an ordinary draft`, value, unit: "ms" });
});
