/*
 * Checks the parts of the search that need no stored messages: how a query becomes terms, variants
 * and an index expression, how titles and kana are matched, how hits are marked and how the search
 * steps through them. Most tests are tables of an input and its exact result. Variants are
 * compared as one joined string, so their order counts too.
 */
import { describe, expect, it } from "vitest";
import { type HighlightSegment, highlightSegments, snippetSegments } from "./highlight";
import { adjacentHitIndex, hitIndexAt, searchPositionLine } from "./hitPosition";
import { kanaToRomaji, romajiToHiragana } from "./kana";
import { buildFtsQuery, searchTerms, titleMatchesQuery, variantsOf } from "./query";

const marked = (segments: HighlightSegment[]) =>
  segments.map(({ text, hit }) => (hit ? `[${text}]` : text)).join("");

describe("a query", () => {
  // Repeats are dropped after folding, the apostrophe does not split a word, and of ten terms the
  // first eight remain.
  it.each([
    ["мир мир Мир", "мир"],
    ["Ёжик, д'Артаньян!", "ежик дартанян"],
    ["a b c d e f g h i j", "a b c d e f g h"],
  ])("%s has the terms %s", (query, terms) => {
    expect(searchTerms(query).join(" ")).toBe(terms);
  });

  // The term itself comes first. In the other layout "ежик" is "t;br", which the semicolon splits
  // into "t" and "br".
  it.each([
    ["ежик", "ежик ezhik ejik yezhik yejik եժիկ եժիք t br"],
    ["привет", "привет privet privyet պրիվետ պրիվեթ ghbdtn"],
    ["ghbdtn", "ghbdtn гбдтн ղբդտն ղբդթն привет"],
    ["dom", "dom дом դոմ դօմ вщ"],
    ["さくら", "さくら sakura сакура սակուրա սակուռա"],
    ["sakura", "sakura сакура սակուրա սակուռա さくら サクラ ыфлгкф"],
    ["տուն", "տուն tun тун つん ツン"],
    ["東京たわ", "東京たわ"],
    ["щи", "щи"],
  ])("looks for %s as %s", (term, variants) => {
    expect(variantsOf(term).join(" ")).toBe(variants);
  });

  // " a " is one unit once trimmed, and "!!" is long enough but holds no word. The typed quote and
  // asterisk vanish, and OR becomes the quoted word "or", so neither can act as an operator.
  it.each([
    [" a ", undefined],
    ["!!", undefined],
    ['щи" OR *', '"щи"* AND "or"*'],
    ["щи мир", '"щи"* AND ("мир"* OR "mir"* OR "միր"* OR "միռ"* OR "vbh"*)'],
  ])("%j asks the index for %s", (query, match) => {
    expect(buildFtsQuery(query)).toBe(match);
  });

  // "санд" is found inside the name because it was typed that way, while "sand" would need a word
  // that begins with "санд". A query without terms matches every title.
  it.each([
    ["Александра", "санд", true],
    ["Александра", "aleks", true],
    ["Александра", "sand", false],
    ["Анна Петрова", "петр анн", true],
    ["Анна Петрова", "анна иванова", false],
    ["Анна", "!!", true],
  ])("finds the title %s by %s: %s", (title, query, matches) => {
    expect(titleMatchesQuery(title, query)).toBe(matches);
  });
});

describe("kana", () => {
  // In "konnichiwa" the first "n" stands before a consonant and becomes "ん"; the second goes with
  // "i". "xx" begins as a doubled consonant, but the "x" left over has no syllable.
  it.each([
    ["kitte", "きって"],
    ["kantan", "かんたん"],
    ["konnichiwa", "こんにちわ"],
    ["kyoto", "きょと"],
    ["aa", "ああ"],
    ["di", undefined],
    ["xx", undefined],
  ])("writes %s as %s", (romaji, kana) => {
    expect(romajiToHiragana(romaji)).toBe(kana);
  });

  it.each([
    ["ラーメン", "raamen"],
    ["ちゃっと", "chatto"],
    ["しゃしん", "shashin"],
    ["っ", ""],
    ["ゐ", undefined],
  ])("reads %s as %s", (kana, romaji) => {
    expect(kanaToRomaji(kana)).toBe(romaji);
  });
});

describe("highlighting", () => {
  // Folding changes lengths, so the marks must be mapped back to the text as shown: "ß" folds to
  // two letters, and "ь" to none, which is why the hit in "конь" ends before it.
  it.each([
    ["Ёлка и ЁЖИК", "ежик", "Ёлка и [ЁЖИК]"],
    ["Объявление: privet всем", "объяв привет", "[Объявление]: [privet] всем"],
    ["конь", "кон", "[кон]ь"],
    ["😀 Straße 𐐀𐐁!", "strass 𐐨", "😀 [Straße] [𐐀𐐁]!"],
    ["ничего", "", "ничего"],
  ])("marks whole words of %s", (text, query, expected) => {
    expect(marked(highlightSegments(text, searchTerms(query)))).toBe(expected);
  });

  // With a context of 4, "морю" at 13 to 17 gives a window from 9 to 21. Without a hit the snippet
  // is the first 8 units.
  it.each([
    ["around the first hit", "один два три морю четыре пять", "…три [морю] чет…"],
    ["on one line", " морю\n\n  да ", "[морю] да"],
    ["after a hit that crosses its edge", "морю морюшко да", "[морю] [морюшко]…"],
    ["from the start when nothing is found", "один два три", "один два"],
    ["between whole characters", "😀😀😀 морю 😀😀😀", "…😀😀 [морю] 😀😀…"],
  ])("cuts a snippet %s", (_, text, expected) => {
    expect(marked(snippetSegments(text, ["морю"], 4))).toBe(expected);
  });
});

describe("stepping through hits", () => {
  // Two hits share the time 40, so a step from there must pass over both.
  const hits = [50, 40, 40, 30].map((sentAt) => ({ sentAt }));

  // 45 is equally far from 50 and 40, and the newer hit wins. From 40 the next older hit is index
  // 3, not the twin at 2.
  it.each([
    [undefined, 0, 0, undefined],
    [45, 0, 1, 0],
    [41, 1, 1, 0],
    [40, 1, 3, 0],
    [30, 3, undefined, 2],
  ])("from %s: nearest %s, older %s, newer %s", (anchor, nearest, older, newer) => {
    expect(hitIndexAt(hits, anchor)).toBe(nearest);
    expect(adjacentHitIndex(hits, anchor, "older")).toBe(older);
    expect(adjacentHitIndex(hits, anchor, "newer")).toBe(newer);
  });

  // The shown number is the index plus one, and "+" tells that more hits can be loaded. Being
  // unavailable outweighs a query that is too short.
  it.each([
    [{ total: 30, index: 2, hasMore: true }, "3 из 30+"],
    [{}, "Ничего не найдено"],
    [{ loading: true }, undefined],
    [{ query: " a " }, undefined],
    [{ query: "", unavailable: true }, "Поиск недоступен — обновите приложение"],
  ])("tells the position %j", (given, line) => {
    const idle = { query: "мир", index: 0, total: 0, hasMore: false, loading: false, unavailable: false };
    expect(searchPositionLine({ ...idle, ...given })).toBe(line);
  });
});
