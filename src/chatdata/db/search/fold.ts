// Text is folded in two places that must agree: in SQL, on its way into the index, and here, for the
// words that the user types and for highlighting a hit.

/** Raise it with any change to these rules: every file then rebuilds its index at its next open. */
export const FOLD_VERSION = 2;

type Replacement = readonly [source: string, target: string];

/** All pairs are in lower case, and a Cyrillic letter always folds to a Cyrillic one. */
export const FOLD_PAIRS: readonly Replacement[] = [
  ["ё", "е"],
  ["э", "е"],
  ["ь", ""],
  ["ъ", ""],
  ["ә", "а"],
  ["ғ", "г"],
  ["қ", "к"],
  ["ң", "н"],
  ["ө", "о"],
  ["ұ", "у"],
  ["ү", "у"],
  ["һ", "х"],
  ["і", "и"],
  ["ў", "у"],
  ["ӣ", "и"],
  ["ӯ", "у"],
  ["ҳ", "х"],
  ["ҷ", "ч"],
  ["ß", "ss"],
  ["ı", "i"],
  ["ə", "e"],
  ["'", ""],
  ["\u2019", ""],
  ["\u02bb", ""],
  ["\u02bc", ""],
  ["`", ""],
];

/**
 * These letters are listed under the plain letter that they fold to. In SQL the index's tokenizer strips
 * their marks.
 */
const LATIN_DIACRITICS = {
  a: "àáâãäåāăą",
  c: "çčć",
  d: "ď",
  e: "èéêëēęěė",
  g: "ğ",
  i: "ìíîïīį",
  n: "ñňń",
  o: "òóôõöōő",
  r: "ř",
  s: "şșšś",
  t: "ţțť",
  u: "ùúûüūůű",
  y: "ýÿ",
  z: "žźż",
};

/** Unicode does not take these for a letter with a mark, so the tokenizer leaves them alone. */
const STROKES_AND_LIGATURES: readonly Replacement[] = [
  ["ł", "l"],
  ["đ", "d"],
  ["œ", "oe"],
  ["æ", "ae"],
];

const TARGETS = new Map<string, string>([
  ...FOLD_PAIRS,
  ...STROKES_AND_LIGATURES,
  ...Object.entries(LATIN_DIACRITICS).flatMap(([target, sources]) =>
    [...sources].map((source): Replacement => [source, target]),
  ),
]);

const COMBINING_MARKS = /[\u0300-\u036f]/g;

function foldCharacter(character: string): string {
  const letters = character.toLowerCase().replace(COMBINING_MARKS, "");
  return [...letters].map((letter) => TARGETS.get(letter) ?? letter).join("");
}

export function foldText(text: string): string {
  return [...text].map(foldCharacter).join("");
}

/** `origin` has, for each UTF-16 unit of `folded`, the offset in `text` of the character that produced it. */
export function foldWithMap(text: string): { folded: string; origin: number[] } {
  let folded = "";
  let offset = 0;
  const origin: number[] = [];
  for (const character of text) {
    folded += foldCharacter(character);
    while (origin.length < folded.length) origin.push(offset);
    offset += character.length;
  }
  return { folded, origin };
}

/** Wraps an SQL expression in the replacements of `FOLD_PAIRS`; case and marks are left to the tokenizer. */
export function sqlFold(expression: string): string {
  return replaceInSql(expression, [...inBothCases(FOLD_PAIRS), ["ẞ", "ss"]]);
}

/** The SQL form of the text that the index holds. */
export function sqlIndexedText(expression: string): string {
  return replaceInSql(sqlFold(expression), inBothCases(STROKES_AND_LIGATURES));
}

function inBothCases(replacements: readonly Replacement[]): Replacement[] {
  return replacements.flatMap(([source, target]) => {
    const upper = source.toUpperCase();
    const sources = upper !== source && upper.length === 1 ? [source, upper] : [source];
    return sources.map((letter): Replacement => [letter, target]);
  });
}

function replaceInSql(expression: string, replacements: readonly Replacement[]): string {
  return replacements.reduce(
    (inner, [source, target]) => `replace(${inner}, ${sqlLiteral(source)}, ${sqlLiteral(target)})`,
    expression,
  );
}

function sqlLiteral(text: string): string {
  return `'${text.replaceAll("'", "''")}'`;
}
