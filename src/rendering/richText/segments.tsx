/*
 * Turns rich text segments into nested text elements. `drawSegments` gathers neighbouring pieces
 * of the same link into a group, then draws each group as a mention, as one pressable link or
 * code, or as styled text with its search hits painted. Colours, search terms and the mention
 * handler come down in one `SegmentSetting`, while a mention reads its name from the user
 * directory.
 */
import { Fragment, type ReactNode } from "react";
import { selectDirectoryEntry } from "../../chatdata/directory/directoryEntry";
import { useUserDirectoryStore } from "../../chatdata/directory/userDirectoryStore";
import { highlightSegments } from "../../chats/search/highlight";
import { safeHref } from "../../content/rich/links";
import type { RichSegment } from "../../content/rich/segments";
import { t } from "../../foundation/i18n/translate";
import { Text } from "../../foundation/trackedToolkit";
import { mentionLabel } from "../mentions/mentionLabel";
import { inlineStyle, inlineStyles } from "./inlineStyle";
import { copyCode, longPressLink, pressLink } from "./linkActions";

export interface SegmentSetting {
  accent: string;
  hitColor: string;
  highlight?: readonly string[];
  onMentionPress?(userId: string): void;
}

export function drawSegments(segments: readonly RichSegment[], setting: SegmentSetting): ReactNode {
  return wholeLinks(segments).map((pieces, index) => (
    <Fragment key={index}>{drawPieces(pieces, setting)}</Fragment>
  ));
}

/**
 * Never empty, so the first piece can be read without a check.
 */
type Pieces = [RichSegment, ...RichSegment[]];

/**
 * A link that is bold in its middle is one view nevertheless. By themselves its pieces would swap places after a direction
 * character, and it would read as the address of another site.
 */
function wholeLinks(segments: readonly RichSegment[]): Pieces[] {
  const wholes: Pieces[] = [];
  for (const segment of segments) {
    const whole = wholes.at(-1);
    // Comparing with the first piece is enough, since all pieces of a group share its link. A link
    // with a bold middle gives one group of three, and the plain text after it starts another.
    if (whole && isSameLink(whole[0], segment)) whole.push(segment);
    else wholes.push([segment]);
  }
  return wholes;
}

/**
 * Plain text has neither `url` nor `copy`, so plain neighbours are never joined.
 */
const isSameLink = (one: RichSegment, next: RichSegment): boolean =>
  (one.url ?? one.copy) !== undefined &&
  one.url === next.url &&
  one.copy === next.copy &&
  one.autolink === next.autolink &&
  one.selfLabeled === next.selfLabeled;

function drawPieces(pieces: Pieces, setting: SegmentSetting): ReactNode {
  const [first] = pieces;
  const { mentionUserId } = first;
  if (mentionUserId) return <MentionText userId={mentionUserId} segment={first} setting={setting} />;

  const presses = pressesOf(first);
  // A link that may not be opened is drawn here too, as ordinary text. Only this branch paints
  // hits; pressable pieces get their bare text.
  if (!presses)
    return pieces.map((piece, index) => drawPiece(piece, index, highlighted(piece.text, setting)));
  return (
    <Text {...presses} accessibilityRole="link" style={[inlineStyles.underline, { color: setting.accent }]}>
      {pieces.map((piece, index) => drawPiece(piece, index, piece.text))}
    </Text>
  );
}

const drawPiece = ({ styles }: RichSegment, index: number, text: ReactNode): ReactNode =>
  styles.length > 0 ? (
    <Text key={index} style={inlineStyle({ styles })}>
      {text}
    </Text>
  ) : (
    <Fragment key={index}>{text}</Fragment>
  );

/** None for plain text, and for a link whose address may not be opened. */
function pressesOf({ copy, url, autolink, selfLabeled }: RichSegment) {
  // Codes come first: a segment with `copy` is copied by a tap and a long press alike, and its
  // `url` is not looked at.
  if (copy) return { onPress: () => copyCode(copy), onLongPress: () => copyCode(copy) };
  const href = url && safeHref(url);
  if (!href) return undefined;
  return {
    onPress: () => pressLink({ url, autolink, selfLabeled }, href),
    onLongPress: () => longPressLink(url, href),
  };
}

interface MentionTextProps {
  userId: string;
  segment: RichSegment;
  setting: SegmentSetting;
}

function MentionText({ userId, segment, setting: { accent, onMentionPress } }: MentionTextProps) {
  // Subscribing to the entry redraws the mention when its name arrives. Until then the written
  // name is the fallback, passed on without its leading `@`.
  const entry = useUserDirectoryStore(({ byId }) => selectDirectoryEntry(byId, userId));
  return (
    <Text
      accessibilityRole={onMentionPress && "link"}
      onPress={onMentionPress && (() => onMentionPress(userId))}
      style={[inlineStyle(segment), inlineStyles.bold, { color: accent }]}
    >
      {mentionLabel(entry, segment.text.replace(/^@/, ""), t("chats.mention.unknown"))}
    </Text>
  );
}

export function highlighted(text: string, { highlight, hitColor }: SegmentSetting): ReactNode {
  // Without terms the text stays a bare string. With them only the hits become elements, and the
  // runs between stay strings.
  if (!highlight?.length) return text;
  return highlightSegments(text, highlight).map((run, index) =>
    run.hit ? (
      <Text key={index} testID="search-hit" style={{ backgroundColor: hitColor }}>
        {run.text}
      </Text>
    ) : (
      run.text
    ),
  );
}
