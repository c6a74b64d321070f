import { foldText } from "../../chatdata/db/search/fold";
import { termVariants } from "./variants";

/** In UTF-16 units of the trimmed query. */
export const MIN_QUERY_LENGTH = 2;
const MAX_SEARCH_TERMS = 8;

export const WORD = /[\p{L}\p{N}]+/gu;

function wordsOf(folded: string): string[] {
  return folded.match(WORD) ?? [];
}

export function isLongEnough(query: string): boolean {
  return query.trim().length >= MIN_QUERY_LENGTH;
}

export function searchTerms(query: string): string[] {
  return [...new Set(wordsOf(foldText(query)))].slice(0, MAX_SEARCH_TERMS);
}

/** The folded words that stand for a term, in the index and in a text that is highlighted. */
export function variantsOf(term: string): string[] {
  return [...new Set(termVariants(term).flatMap((form) => wordsOf(foldText(form))))];
}

/** The MATCH expression of the full-text index. Variants hold only letters and numbers: nothing to escape. */
export function buildFtsQuery(query: string): string | undefined {
  const terms = searchTerms(query);
  if (!isLongEnough(query) || terms.length === 0) return undefined;
  return terms.map(anyVariantOf).join(" AND ");
}

function anyVariantOf(term: string): string {
  const words = patternsOf(term).map(({ variant, isWhole }) => `"${variant}"${isWhole ? "" : "*"}`);
  return words.length > 1 ? `(${words.join(" OR ")})` : words.join("");
}

/**
 * A great many words begin with any one or two letters, and no more may be left of a term: the other layout has commas
 * for every "б", so "баобаб" leaves an "f". Two kana, however, are a word, and no space parts it from the next.
 */
const ONE_OR_TWO_LETTERS = /^[^\p{Script=Hiragana}\p{Script=Katakana}]{1,2}$/u;

/** A variant stands for all words that begin with it, or, when it is `isWhole`, for itself alone. */
function patternsOf(term: string) {
  return variantsOf(term).map((variant) => ({
    variant,
    isWhole: variant !== term && ONE_OR_TWO_LETTERS.test(variant),
  }));
}

/** Tells which folded words of a text stand for one of the terms. */
export function wordMatcher(terms: readonly string[]): (word: string) => boolean {
  const patterns = terms.flatMap(patternsOf);
  return (word) =>
    patterns.some(({ variant, isWhole }) => (isWhole ? word === variant : word.startsWith(variant)));
}

/** A term as typed may stand anywhere in the title; its other forms only at the start of a word. */
export function titleMatchesQuery(title: string, query: string): boolean {
  return titleMatcher(query)(title);
}

/** `titleMatchesQuery` for many titles: the query is taken apart once. */
export function titleMatcher(query: string): (title: string) => boolean {
  const terms = searchTerms(query).map((term) => ({ term, isVariant: wordMatcher([term]) }));
  if (terms.length === 0) return () => true;
  return (title) => {
    const folded = foldText(title);
    const words = wordsOf(folded);
    return terms.every(({ term, isVariant }) => folded.includes(term) || words.some(isVariant));
  };
}
