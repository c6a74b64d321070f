// A draft shows a mention as "@label" and remembers beside it whom the label stands for; the markdown
// that is sent holds "[label](zuna://user/id)". These functions go from either form to the other.
import { mentionAddress, STYLE_MARKERS } from "../../content/markdown/dialect";
import { isLetterOrNumber } from "../../content/text/characters";
import { FENCE } from "../../content/text/fences";

export interface DraftMention {
  userId: string;
  /** Without the "@". */
  label: string;
}

export interface CollapsedDraft {
  text: string;
  caret: number;
  mentions: DraftMention[];
}

const MARKUP = /\[([^\]\n]+)\]\(zuna:\/\/user\/([^)\s]+)\)/g;

/** Null when there is no markup outside code fences. */
export function collapseMentionMarkup(text: string, caret: number): CollapsedDraft | null {
  // Runs at every keystroke, and nearly always ends here.
  if (!text.includes(mentionAddress(""))) return null;
  const mentions: DraftMention[] = [];
  let removedBeforeCaret = 0;
  const collapsed = mapProseLines(text, (line, lineStart) =>
    line.replace(MARKUP, (markup, label: string, userId: string, at: number) => {
      const replacement = `@${label}`;
      const unitsBeforeCaret = Math.min(caret - lineStart - at, markup.length);
      removedBeforeCaret += Math.max(0, unitsBeforeCaret - replacement.length);
      mentions.push({ userId, label });
      return replacement;
    }),
  );
  if (mentions.length === 0) return null;
  return { text: collapsed, caret: Math.max(0, caret - removedBeforeCaret), mentions };
}

export function expandDraftMentions(text: string, mentions: readonly DraftMention[]): string {
  // The sort is stable, so a label that two users share stays with the one remembered first.
  const longestFirst = mentions.filter(({ label }) => label).sort((a, b) => b.label.length - a.label.length);
  return longestFirst.length === 0 ? text : mapProseLines(text, (line) => expandLine(line, longestFirst));
}

function expandLine(line: string, mentions: readonly DraftMention[]): string {
  let expanded = "";
  let copiedUpTo = 0;
  for (const { index: at } of line.matchAll(/@/g)) {
    if (at < copiedUpTo || !startsWord(line, at)) continue;
    const mention = mentions.find(
      ({ label }) => line.startsWith(label, at + 1) && endsWord(line, at + 1 + label.length),
    );
    if (!mention) continue;
    expanded += `${line.slice(copiedUpTo, at)}[${mention.label}](${mentionAddress(mention.userId)})`;
    copiedUpTo = at + 1 + mention.label.length;
  }
  return expanded + line.slice(copiedUpTo);
}

// The italic marker is made of word characters, yet an italic mention is a word of its own.
function startsWord(line: string, at: number): boolean {
  return line.endsWith(STYLE_MARKERS.italic, at) || (line[at - 1] !== "@" && !isWordCharacter(line[at - 1]));
}

function endsWord(line: string, end: number): boolean {
  return line.startsWith(STYLE_MARKERS.italic, end) || !isWordCharacter(line[end]);
}

function isWordCharacter(unit: string | undefined): boolean {
  return unit === "_" || isLetterOrNumber(unit);
}

/** Rewrites the lines outside code fences. A fence that is never closed reaches to the end. */
function mapProseLines(text: string, rewrite: (line: string, lineStart: number) => string): string {
  const lines: string[] = [];
  let fenced = false;
  let lineStart = 0;
  for (const line of text.split("\n")) {
    const isFence = line.trimStart().startsWith(FENCE);
    if (isFence) fenced = !fenced;
    lines.push(isFence || fenced ? line : rewrite(line, lineStart));
    lineStart += line.length + 1;
  }
  return lines.join("\n");
}
