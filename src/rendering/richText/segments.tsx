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
  return segments.map((segment, index) => <Fragment key={index}>{drawSegment(segment, setting)}</Fragment>);
}

function drawSegment(segment: RichSegment, setting: SegmentSetting): ReactNode {
  const { text, mentionUserId } = segment;
  if (mentionUserId) return <MentionText userId={mentionUserId} segment={segment} setting={setting} />;

  const presses = pressesOf(segment);
  if (presses) {
    return (
      <Text
        {...presses}
        accessibilityRole="link"
        style={[inlineStyle(segment), inlineStyles.underline, { color: setting.accent }]}
      >
        {text}
      </Text>
    );
  }
  const marked = highlighted(text, setting);
  return segment.styles.length > 0 ? <Text style={inlineStyle(segment)}>{marked}</Text> : marked;
}

/** None for plain text, and for a link whose address may not be opened. */
function pressesOf({ copy, url, autolink, selfLabeled }: RichSegment) {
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
