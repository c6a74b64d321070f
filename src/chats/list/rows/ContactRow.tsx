/*
 * Draws a person as a flat row with avatar, display name and handle, and passes the whole card to
 * onPress.
 */
import { memo } from "react";
import { t } from "../../../foundation/i18n/translate";
import { avatarSize, useTheme } from "../../../foundation/theme";
import { ListRow, UserAvatar } from "../../../uikit/UiKit";
import { handleOf, type PersonCard } from "../../contacts/personCards";

interface ContactRowProps {
  card: PersonCard;
  /**
   * When true, the row gets no press handler at all.
   */
  disabled: boolean;
  onPress(card: PersonCard): void;
}

/**
 * The memo holds only while card and onPress keep their identity, so callers should pass the same
 * function each time.
 */
export const ContactRow = memo(function ContactRow({ card, disabled, onPress }: ContactRowProps) {
  const { colors } = useTheme();
  return (
    <ListRow
      variant="flat"
      title={card.displayName}
      subtitle={handleOf(card) ?? t("chats.search.contact")}
      left={
        <UserAvatar
          userId={card.userId}
          name={card.displayName}
          size={avatarSize.row}
          onlineRingColor={colors.background}
          showOnline
          showMood
        />
      }
      onPress={disabled ? undefined : () => onPress(card)}
    />
  );
});
