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
  const prefixes = variantsOf(term).map((variant) => `"${variant}"*`);
  return prefixes.length > 1 ? `(${prefixes.join(" OR ")})` : prefixes.join("");
}

/** A term as typed may stand anywhere in the title; its other forms only at the start of a word. */
export function titleMatchesQuery(title: string, query: string): boolean {
  return titleMatcher(query)(title);
}

/** `titleMatchesQuery` for many titles: the query is taken apart once. */
export function titleMatcher(query: string): (title: string) => boolean {
  const terms = searchTerms(query).map((term) => ({ term, variants: variantsOf(term) }));
  if (terms.length === 0) return () => true;
  return (title) => {
    const folded = foldText(title);
    const words = wordsOf(folded);
    return terms.every(
      ({ term, variants }) => folded.includes(term) || words.some((word) => beginsWithAny(word, variants)),
    );
  };
}

export function beginsWithAny(word: string, variants: readonly string[]): boolean {
  return variants.some((variant) => word.startsWith(variant));
}
