/*
 * Draws the service chat in the same frame as other chats, but with a fixed title, its own avatar
 * and a badge. The unread count decides both the emphasis and the counter at the end of the
 * preview.
 */
import { formatWhenShort } from "../../../foundation/format/dates";
import { t } from "../../../foundation/i18n/translate";
import { avatarSize, useTheme } from "../../../foundation/theme";
import { Text } from "../../../foundation/trackedToolkit";
import { ServiceChatAvatar, UnreadCount, VerifiedBadge } from "../../../uikit/UiKit";
import { isUnreadEmphasis, type ServiceChat } from "../listRules";
import { RowFrame, rowText } from "./RowFrame";

interface ServiceRowProps {
  chat: ServiceChat;
  now: number;
  disabled: boolean;
  onPress(): void;
}

/**
 * The rest, disabled and onPress, goes to RowFrame as it is. A lastMessageAt of 0 leaves the time
 * empty.
 */
export function ServiceRow({
  chat: { lastMessageAt, preview, unreadCount },
  now,
  ...press
}: ServiceRowProps) {
  const { colors } = useTheme();
  // One flag colours both time and preview, so they change together.
  const emphasised = isUnreadEmphasis(unreadCount, false);
  return (
    <RowFrame
      {...press}
      testID="serviceRow"
      avatar={<ServiceChatAvatar size={avatarSize.row} />}
      title={t("service.title")}
      afterTitle={<VerifiedBadge size={14} />}
      time={lastMessageAt > 0 ? formatWhenShort(lastMessageAt, now) : ""}
      emphasised={emphasised}
    >
      <Text
        numberOfLines={2}
        style={[rowText.preview, { color: emphasised ? colors.inkSecondary : colors.muted }]}
      >
        {preview}
      </Text>
      <UnreadCount count={unreadCount} />
    </RowFrame>
  );
}
