/*
 * Shows above the input which message is being edited or answered, with a button to drop that
 * target. `EditBanner` and `ReplyBanner` only work out the title, the line and the thumbnail; the
 * private `Banner` lays them out on a `Shelf` and adapts to the height of the window. Nothing is
 * stored here: the caller holds the target and has to clear it in `onCancel`.
 */
import type { ChatMessage } from "../../../chatdata/model/message";
import { stickerEmoji } from "../../../chatdata/previews/boundPreview";
import { chatReplySnippet, chatReplyThumbPath } from "../../../chatdata/thread/replyPreview";
import { t } from "../../../foundation/i18n/translate";
import { fontSize, fontWeight, lineHeight, makeStyles, spacing, useTheme } from "../../../foundation/theme";
import { Image, Text, useWindowDimensions, View } from "../../../foundation/trackedToolkit";
import { GlyphButton } from "../../../uikit/buttons/GlyphButton";
import { IconClose } from "../../../uikit/UiKit";
import { Shelf } from "./Shelf";

/** In a lower window, as on a phone on its side, title and message share one line, which leaves room for the emoji. */
const LOWEST_FOR_TWO_LINES = 380;

interface TargetProps {
  message: ChatMessage;
  onCancel(): void;
}

/**
 * Shows the body as it is, without a thumbnail, whereas a reply goes through the snippet helpers.
 */
export function EditBanner({ message, onCancel }: TargetProps) {
  return <Banner title={t("chats.editing")} line={message.body} onCancel={onCancel} />;
}

/**
 * The author's name comes from the caller, as the banner does not look it up from the message.
 */
export function ReplyBanner({ message, authorName, onCancel }: TargetProps & { authorName: string }) {
  return (
    <Banner
      title={`${t("chats.reply.title")} → ${authorName}`}
      line={chatReplySnippet(message, stickerEmoji)}
      thumbPath={chatReplyThumbPath(message)}
      onCancel={onCancel}
    />
  );
}

interface BannerProps {
  title: string;
  line: string;
  thumbPath?: string;
  onCancel(): void;
}

function Banner({ title, line, thumbPath, onCancel }: BannerProps) {
  const { colors } = useTheme();
  const styles = useStyles();
  // Read from the window on each render, so turning the phone switches the layout at once. A
  // height of 379 gives one line, 380 still gives two.
  const isLow = useWindowDimensions().height < LOWEST_FOR_TWO_LINES;
  return (
    <Shelf style={[styles.banner, isLow && styles.lowBanner]}>
      <View style={styles.accent} />
      {thumbPath && <Image source={{ uri: `file://${thumbPath}` }} style={styles.thumb} />}
      <View style={[styles.texts, isLow && styles.oneLine]}>
        <Text numberOfLines={1} style={styles.title}>
          {title}
        </Text>
        <Text numberOfLines={1} style={styles.line}>
          {line}
        </Text>
      </View>
      <View style={styles.close}>
        <GlyphButton
          Icon={IconClose}
          color={colors.muted}
          size={20}
          label={t("common.cancel")}
          onPress={onCancel}
        />
      </View>
    </Shelf>
  );
}

/**
 * `banner` sets `flexShrink: 0` against the 1 of the shelf, so a banner keeps its height where a
 * list would give way. On the shared line of a low window only `line` may shrink, so a long
 * message is cut before the title is.
 */
const useStyles = makeStyles(({ colors }) => ({
  banner: {
    flexDirection: "row",
    alignItems: "center",
    flexShrink: 0,
    gap: spacing.sm,
    paddingVertical: spacing.sm,
    paddingLeft: spacing.lg,
    paddingRight: spacing.md,
  },
  lowBanner: { paddingVertical: spacing.xs },
  accent: { alignSelf: "stretch", width: 3, borderRadius: 1.5, backgroundColor: colors.brand },
  thumb: { width: 36, height: 36, borderRadius: 6, backgroundColor: colors.surfaceMuted },
  texts: { flex: 1 },
  oneLine: { flexDirection: "row", alignItems: "baseline", gap: spacing.sm },
  title: {
    color: colors.brand,
    fontSize: fontSize.xs,
    lineHeight: lineHeight.xs,
    fontWeight: fontWeight.semibold,
  },
  line: { flexShrink: 1, color: colors.muted, fontSize: fontSize.sm, lineHeight: lineHeight.sm },
  /** Stands in line with the send button below. */
  close: { paddingHorizontal: spacing.md },
}));
