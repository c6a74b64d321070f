import { plainName } from "../../wire/names";
import { toText } from "../toText";
import { pluralCategory } from "./pluralCategory";

export type TextParams = Readonly<Record<string, unknown>>;

const PLURAL_OPENING = /\{(\w+),\s*plural,\s*/;
const FORM_OPENING = /(\w+)\s*\{/;
const PLACEHOLDER = /\{(\w+)\}/g;

const RIGHT_TO_LEFT = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc\u{10800}-\u{10fff}\u{1e800}-\u{1efff}]/u;
const ISOLATE = "\u2068";
const END_OF_ISOLATE = "\u2069";

/** Expands every `{n, plural, one{# day} other{# days}}`. A block without its number stays as written. */
export function applyPlurals(text: string, params: TextParams, language: string): string {
  const opening = PLURAL_OPENING.exec(text);
  const end = opening ? matchBrace(text, opening.index) : undefined;
  if (!opening || end === undefined) return text;

  const [introducer, name = ""] = opening;
  const count = params[name];
  const block =
    typeof count === "number"
      ? chooseForm(parseForms(text.slice(opening.index + introducer.length, end)), count, language)
      : text.slice(opening.index, end + 1);
  return text.slice(0, opening.index) + block + applyPlurals(text.slice(end + 1), params, language);
}

/** Fills every `{name}` in one pass, so braces inside a value are never read as placeholders. */
export function applyPlaceholders(text: string, params: TextParams): string {
  return text.replace(PLACEHOLDER, (placeholder, name: string) =>
    Object.hasOwn(params, name) ? standingAlone(toText(params[name] ?? placeholder)) : placeholder,
  );
}

/** A Hebrew or Arabic name would else pull the words, numbers and marks after it to its own side. */
function standingAlone(value: string): string {
  const plain = plainName(value);
  return RIGHT_TO_LEFT.test(plain) ? `${ISOLATE}${plain}${END_OF_ISOLATE}` : plain;
}

function chooseForm(forms: ReadonlyMap<string, string>, count: number, language: string): string {
  const form = forms.get(pluralCategory(language, count)) ?? forms.get("other") ?? "";
  return form.replaceAll("#", String(count));
}

function parseForms(text: string): Map<string, string> {
  const forms = new Map<string, string>();
  let rest = text;
  for (let opening = FORM_OPENING.exec(rest); opening; opening = FORM_OPENING.exec(rest)) {
    const [introducer, selector = ""] = opening;
    const start = opening.index + introducer.length;
    const end = matchBrace(rest, start - 1);
    if (end === undefined) break;
    forms.set(selector, rest.slice(start, end));
    rest = rest.slice(end + 1);
  }
  return forms;
}

/** Where the brace at `start` is closed. */
function matchBrace(text: string, start: number): number | undefined {
  let depth = 0;
  for (let index = start; index < text.length; index++) {
    if (text[index] === "{") depth++;
    else if (text[index] === "}" && --depth === 0) return index;
  }
  return undefined;
}
