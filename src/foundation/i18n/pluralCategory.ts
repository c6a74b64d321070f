/**
 * Picks the plural form for a number by language code; a language not listed follows the rule that
 * 1 is "one" and the rest "other".
 */
export type PluralCategory = "one" | "few" | "many" | "other";

/** Takes the number as it is, fraction and sign included. */
export function pluralCategory(language: string, n: number): PluralCategory {
  switch (language) {
    case "ru":
    case "uk":
    case "be":
      return eastSlavicCategory(n);
    case "ja":
    case "zh":
    case "ko":
    case "ka":
      return "other";
    case "fr":
    case "hy":
    case "tg":
      return n === 0 || n === 1 ? "one" : "other";
    default:
      return n === 1 ? "one" : "other";
  }
}

function eastSlavicCategory(n: number): PluralCategory {
  // The remainder keeps sign and fraction: -1 and 1.5 end as "many", 2.5 as "few".
  const lastDigit = n % 10;
  const lastTwoDigits = n % 100;
  if (lastDigit === 1 && lastTwoDigits !== 11) return "one";
  if (lastDigit >= 2 && lastDigit <= 4 && (lastTwoDigits < 12 || lastTwoDigits > 14)) return "few";
  return "many";
}
