import { Component, type ReactNode, useEffect, useMemo } from "react";
import { ensureUsers } from "../../chatdata/directory/userLookup";
import type { RichBlock } from "../../content/rich/blocks";
import { segmentLines } from "../../content/rich/lines";
import type { RichSegment } from "../../content/rich/segments";
import {
  hasListLines,
  MAX_MESSAGE_LENGTH,
  type RichTextValue,
  splitRichLines,
  type TextEntity,
  toRichBlocks,
} from "../../content/richText";
import { fontSize, spacing, useTheme } from "../../foundation/theme";
import { type StyleProp, StyleSheet, Text, type TextStyle, View } from "../../foundation/trackedToolkit";
import { isAtDesk } from "../../platform/deskInput";
import { bubbleTone } from "../chrome/tone";
import { CodeBlock } from "./CodeBlock";
import { drawSegments, type SegmentSetting } from "./segments";

/** Fixed, so that an emoji from a taller font does not push its line apart. */
const LINE_HEIGHT_EM = 1.32;

/**
 * Every link, code and line of a list is a view. One message has room for thirteen thousand, which would
 * freeze the thread for seconds whenever it is opened.
 */
const MAX_PIECES = 1000;

export interface RichTextProps {
  body: string;
  entities?: TextEntity[];
  mine?: boolean;
  onMentionPress?(userId: string): void;
  /** Search terms whose hits are painted. */
  highlight?: readonly string[];
  /** For the text and its links alike. */
  color?: string;
  size?: number;
  /** For each paragraph and quote by itself. Lists are then set as plain lines. */
  numberOfLines?: number;
}

interface TextSetting extends SegmentSetting {
  style: StyleProp<TextStyle>;
  numberOfLines?: number;
}

export function RichText(props: RichTextProps) {
  return (
    <RichTextBoundary {...props}>
      <RichTextBody {...props} />
    </RichTextBoundary>
  );
}

/** The entities come from a peer. One message that cannot be laid out must not take the screen with it. */
class RichTextBoundary extends Component<RichTextProps & { children: ReactNode }, { failed: boolean }> {
  override state = { failed: false };

  static getDerivedStateFromError() {
    return { failed: true };
  }

  override componentDidCatch(error: unknown) {
    console.warn("[richtext] сбой отрисовки сообщения, показан простой текст", error);
  }

  override componentDidUpdate(before: RichTextProps, was: { failed: boolean }) {
    const changed = before.body !== this.props.body || before.entities !== this.props.entities;
    if (was.failed && changed) this.setState({ failed: false });
  }

  override render() {
    return this.state.failed ? <PlainBody {...this.props} /> : this.props.children;
  }
}

function PlainBody(props: RichTextProps) {
  const { style, numberOfLines } = useTextSetting(props);
  return (
    <Text style={style} numberOfLines={numberOfLines}>
      {props.body}
    </Text>
  );
}

function RichTextBody(props: RichTextProps) {
  const { body, entities } = props;
  const setting = useTextSetting(props);
  const blocks = useMemo(() => drawableBlocks({ body, entities }), [body, entities]);

  useEffect(() => {
    const userIds = mentionedIds(blocks ?? []);
    if (userIds.length > 0) ensureUsers(userIds);
  }, [blocks]);

  if (!blocks) return <PlainBody {...props} />;
  return blocks.map((block, index) => <Block key={index} block={block} setting={setting} />);
}

/** Undefined for a text of too many pieces. */
function drawableBlocks(text: RichTextValue): RichBlock[] | undefined {
  const blocks = toRichBlocks(text);
  return blocks.reduce((sum, block) => sum + piecesOf(block), 0) <= MAX_PIECES ? blocks : undefined;
}

function piecesOf(block: RichBlock): number {
  if (block.kind === "codeblock") return 1;
  const { segments } = block;
  return segments.length + (hasListLines(segments) ? segmentLines(segments).length : 0);
}

function Block({ block, setting }: { block: RichBlock; setting: TextSetting }) {
  if (block.kind === "codeblock") return <CodeBlock code={block.text} setting={setting} />;
  const text = <TextBlock segments={block.segments} setting={setting} />;
  if (block.kind === "paragraph") return text;
  return (
    <View style={styles.quote}>
      <View style={[styles.quoteBar, { backgroundColor: setting.accent }]} />
      <View style={styles.narrowing}>{text}</View>
    </View>
  );
}

function TextBlock({ segments, setting }: { segments: RichSegment[]; setting: TextSetting }) {
  const { style, numberOfLines } = setting;
  if (numberOfLines !== undefined || !hasListLines(segments)) {
    return (
      <Text style={style} numberOfLines={numberOfLines}>
        {drawSegments(segments, setting)}
      </Text>
    );
  }
  return splitRichLines(segments).map((line, index) => (
    <View key={index} style={styles.line}>
      {line.marker && <Text style={[style, styles.marker]}>{drawSegments(line.marker, setting)}</Text>}
      <Text style={[style, styles.narrowing]}>
        {line.segments.length > 0 ? drawSegments(line.segments, setting) : " "}
      </Text>
    </View>
  ));
}

function useTextSetting(props: RichTextProps): TextSetting {
  const { mine = false, color, size = fontSize.md, numberOfLines, highlight, onMentionPress } = props;
  const { colors } = useTheme();
  const tone = bubbleTone(colors, mine);
  const lineHeight = Math.round(size * LINE_HEIGHT_EM);
  const letters = { color: color ?? tone.text, fontSize: size, lineHeight };
  return {
    // A finger that rests on a message wants its menu.
    style: [isAtDesk() ? styles.selectable : styles.unselectable, letters],
    accent: color ?? tone.accent,
    hitColor: colors.searchHit,
    numberOfLines,
    // Each hit is a view too, and no honest sender exceeds this length.
    highlight: props.body.length <= MAX_MESSAGE_LENGTH ? highlight : undefined,
    onMentionPress,
  };
}

function mentionedIds(blocks: readonly RichBlock[]): string[] {
  const segments = blocks.flatMap((block) => (block.kind === "codeblock" ? [] : block.segments));
  return [...new Set(segments.flatMap(({ mentionUserId }) => mentionUserId ?? []))];
}

const styles = StyleSheet.create({
  // Safari needs a prefix here, which only a style sheet gets.
  selectable: { userSelect: "text" },
  unselectable: { userSelect: "none" },
  quote: { flexDirection: "row", gap: spacing.sm, marginVertical: 2 },
  quoteBar: { width: 3, borderRadius: 2 },
  line: { flexDirection: "row" },
  marker: { flexShrink: 0 },
  narrowing: { flexShrink: 1, minWidth: 0 },
});
