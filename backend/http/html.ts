/**
 * Builds markup from template literals: the literal's own parts pass as written, while a value put
 * in goes through markupOf, which escapes text and leaves Html as it is.
 */
const ENTITIES: Record<string, string> = {
  "&": "&amp;",
  "<": "&lt;",
  ">": "&gt;",
  '"': "&quot;",
  "'": "&#39;",
};

export class Html {
  constructor(readonly markup: string) {}
}

type Content = Html | string | number | false | null | undefined | readonly Content[];

function markupOf(content: Content): string {
  if (content instanceof Html) return content.markup;
  if (Array.isArray(content)) return content.map(markupOf).join("");
  if (content === false) return "";
  return String(content ?? "").replace(/[&<>"']/g, (character) => ENTITIES[character] ?? character);
}

/** Escapes everything that is put in, but for what this tag has made itself. */
export function html(parts: TemplateStringsArray, ...contents: Content[]): Html {
  // There is one part more than there are contents, so the last lookup gives undefined, which adds
  // nothing.
  return new Html(parts.map((part, index) => part + markupOf(contents[index])).join(""));
}
