/*
 * Draws one found message in the shared RowFrame: the conversation's avatar and title, the time of
 * sending and up to two lines of the text. The body is cut into segments by the search terms, and
 * segments that match get a stronger style. A press gives back the message along with the title
 * shown.
 */
import { memo } from "react";
import type { ConversationMeta } from "../../../chatdata/model/conversation";
import type { ChatMessage } from "../../../chatdata/model/message";
import { formatWhenShort } from "../../../foundation/format/dates";
import { t } from "../../../foundation/i18n/translate";
import { avatarSize, fontWeight, makeStyles } from "../../../foundation/theme";
import { Text } from "../../../foundation/trackedToolkit";
import { snippetSegments } from "../../search/highlight";
import { ConversationAvatar } from "../ConversationAvatar";
import { RowFrame, rowText } from "./RowFrame";

interface MessageSearchHitProps {
  meta: ConversationMeta;
  title: string;
  message: ChatMessage;
  /**
   * Compared by reference in the memo, so a new array with the same words redraws the row.
   */
  terms: readonly string[];
  /**
   * Puts the "you" prefix before the snippet.
   */
  outgoing: boolean;
  onPress(message: ChatMessage, title: string): void;
}

export const MessageSearchHit = memo(function MessageSearchHit(props: MessageSearchHitProps) {
  const { meta, title, message, terms, outgoing, onPress } = props;
  const styles = useStyles();
  return (
    <RowFrame
      testID="messageHit"
      avatar={
        <ConversationAvatar
          meta={meta}
          name={title}
          size={avatarSize.row}
          showMood={false}
          showOnline={false}
        />
      }
      title={title}
      time={formatWhenShort(message.sentAt)}
      onPress={() => onPress(message, title)}
    >
      <Text numberOfLines={2} style={[rowText.preview, styles.snippet]}>
        {outgoing && t("chats.youPrefix")}
        {snippetSegments(message.body, terms).map(({ text, hit }, index) => (
          <Text key={index} style={hit && styles.hit}>
            {text}
          </Text>
        ))}
      </Text>
    </RowFrame>
  );
});

/**
 * Nested texts inherit the muted colour, so only a hit needs to override it.
 */
const useStyles = makeStyles(({ colors }) => ({
  snippet: { color: colors.muted },
  hit: { color: colors.ink, fontWeight: fontWeight.semibold },
}));
