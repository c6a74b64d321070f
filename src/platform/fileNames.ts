/** Keeps the beginning of a long name, and its end with the extension. Counts in characters, of which the dots are one. */
export function shortenedName(name: string, maxCharacters: number): string {
  const characters = [...name];
  if (characters.length <= maxCharacters) return name;
  const ending = Math.floor(maxCharacters / 3);
  return [...characters.slice(0, maxCharacters - ending - 1), "…", ...characters.slice(-ending)].join("");
}
