/*
 * Draws a shared contact as a bubble: avatar, name, user name and first phone number, then the
 * actions and the footer. Texts are cut here for display only, while CardActions receives the card
 * as it was sent. One tone, chosen by whose message it is, colours all the parts.
 */
import type { ContactCard } from "../../content/envelope/payloads";
import { t } from "../../foundation/i18n/translate";
import { fontSize, fontWeight, lineHeight, spacing, useTheme } from "../../foundation/theme";
import { StyleSheet, Text, View } from "../../foundation/trackedToolkit";
import { Avatar, UserAvatar } from "../../uikit/UiKit";
import type { KindBubbleProps } from "../bubbles/bubbleProps";
import { BubbleFooter } from "../bubbles/parts/BubbleFooter";
import { CardFrame } from "../bubbles/parts/frames";
import { bubbleTone } from "../chrome/tone";
import { CardActions } from "./CardActions";

const AVATAR_SIZE = 44;
/** This is more than any line has room for. The sender chooses the lengths, and laying out a long text is slow. */
const MAX_LINE_LENGTH = 200;
/**
 * Stands in when a message carries no contact, so the bubble still draws, with a general label for
 * a name and no detail lines.
 */
const BLANK_CARD: ContactCard = { displayName: "", phones: [] };

/**
 * Cutting comes before layout because numberOfLines alone would still hand the whole text to the
 * text engine.
 */
const cut = (text: string) => text.slice(0, MAX_LINE_LENGTH);

export function ContactBubble({ message, mine, statusGlyph, chips, onLongPress }: KindBubbleProps) {
  const { contact: card = BLANK_CARD, sentAt } = message;
  const { userId, userName, phones } = card;
  const tone = bubbleTone(useTheme().colors, mine);
  // The avatar gets this same cut name, so a huge name does not reach it either.
  const name = cut(card.displayName) || t("chats.preview.contact");
  // Shared by the user name and the phone line, so the two look alike. Either line is left out
  // when its value is missing.
  const detail = [styles.detail, { color: tone.muted }];

  return (
    <CardFrame testID="contact-bubble" onLongPress={onLongPress} mine={mine}>
      <View style={styles.person}>
        {userId ? (
          <UserAvatar userId={userId} name={name} size={AVATAR_SIZE} />
        ) : (
          <Avatar name={name} size={AVATAR_SIZE} />
        )}
        <View style={styles.lines}>
          <Text numberOfLines={1} style={[styles.name, { color: tone.text }]}>
            {name}
          </Text>
          {userName ? <Text numberOfLines={1} style={detail}>{`@${cut(userName)}`}</Text> : null}
          {phones[0] ? (
            <Text numberOfLines={1} adjustsFontSizeToFit minimumFontScale={0.75} style={detail}>
              {cut(phones[0])}
            </Text>
          ) : null}
        </View>
      </View>
      <CardActions card={card} tone={tone} />
      <BubbleFooter meta={{ sentAt, statusGlyph, color: tone.muted, onAccent: mine }} reactions={chips} />
    </CardFrame>
  );
}

const styles = StyleSheet.create({
  person: { flexDirection: "row", alignItems: "center", gap: spacing.md },
  lines: { flexShrink: 1 },
  name: { fontSize: fontSize.md, lineHeight: lineHeight.md, fontWeight: fontWeight.medium },
  detail: { fontSize: fontSize.sm, lineHeight: lineHeight.sm },
});
