/*
 * Shows person cards as a list in which a press reports the whole card. It keeps no selection of
 * its own: the parent changes chosenIds in answer to onPress, and the check marks follow.
 */
import { t } from "../../../foundation/i18n/translate";
import { spacing, useTheme } from "../../../foundation/theme";
import { FlatList, StyleSheet } from "../../../foundation/trackedToolkit";
import { EmptyState, IconCheck, ListRow, UserAvatar } from "../../../uikit/UiKit";
import { PanelRow, PERSON_AVATAR_SIZE } from "../PanelRow";
import { handleOf, type PersonCard } from "../personCards";

interface ContactPickerProps {
  /**
   * User ids serve as row keys, so each person may occur only once.
   */
  cards: readonly PersonCard[];
  /** These carry a check mark. */
  chosenIds?: readonly string[];
  onPress(card: PersonCard): void;
}

export function ContactPicker({ cards, chosenIds, onPress }: ContactPickerProps) {
  return (
    <FlatList
      data={cards}
      keyExtractor={({ userId }) => userId}
      renderItem={({ item, index }) => (
        <PanelRow index={index} count={cards.length}>
          <PersonRow card={item} chosen={chosenIds?.includes(item.userId)} onPress={() => onPress(item)} />
        </PanelRow>
      )}
      ListEmptyComponent={<EmptyState title={t("chats.noContacts")} hint={t("chats.noContactsHint")} />}
      keyboardShouldPersistTaps="handled"
      contentContainerStyle={styles.content}
    />
  );
}

/**
 * Without a chosen value the row has neither a mark nor the selected state, which suits lists
 * where nothing is picked.
 */
export function PersonRow({
  card,
  chosen,
  onPress,
}: {
  card: PersonCard;
  chosen?: boolean;
  onPress(): void;
}) {
  const { colors } = useTheme();
  return (
    <ListRow
      variant="flat"
      title={card.displayName}
      subtitle={handleOf(card)}
      left={<UserAvatar userId={card.userId} name={card.displayName} size={PERSON_AVATAR_SIZE} />}
      right={chosen && <IconCheck color={colors.brand} size={22} />}
      selected={chosen}
      onPress={onPress}
    />
  );
}

/**
 * With flexGrow the content fills the height of the list even when there are few rows or none.
 */
const styles = StyleSheet.create({ content: { flexGrow: 1, paddingBottom: spacing.lg } });
