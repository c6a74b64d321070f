/*
 * Lets the user pick a person from the app's contacts or the phone book, and hands the choice on
 * as a `ContactCard`. `ContactPickSheet` holds the phone book, which is read at the first opening,
 * while `People` holds the search text and is mounted anew whenever the sheet opens or closes. The
 * rows are built from both sources, filtered by the query and drawn by `PickRow`, which turns the
 * pressed row into a card. Closing after a pick is left to the caller.
 */
import { memo, useCallback, useEffect, useMemo, useRef, useState } from "react";
import { useContactsStore } from "../../chats/contacts/contactsStore";
import { PERSON_AVATAR_SIZE } from "../../chats/contacts/PanelRow";
import { PersonRow } from "../../chats/contacts/pick/ContactPicker";
import { useContactCards } from "../../chats/contacts/useContactCards";
import { useContactsDisclosurePrompt } from "../../chats/phoneBook/disclosure";
import { listPhoneBookContacts, type PhoneBookPerson } from "../../chats/phoneBook/names";
import type { ContactCard } from "../../content/envelope/payloads";
import { t } from "../../foundation/i18n/translate";
import { makeStyles, spacing } from "../../foundation/theme";
import { SectionList, View } from "../../foundation/trackedToolkit";
import { useLatest } from "../../foundation/useLatest";
import { pickFromPhoneBookPerson, pickFromZunaContact } from "../../rendering/contact/contactCards";
import { BottomSheet } from "../../uikit/modals/BottomSheet";
import { useSheetEnd } from "../../uikit/modals/SheetScrollView";
import { Avatar, EmptyState, ListRow, PanelCaption, PanelDivider, SearchField } from "../../uikit/UiKit";
import { buildPickRows, type ContactPickRow, pickSections } from "./contactPickRows";

/** In heights of the list. Every keystroke may replace all mounted rows, so few are kept beyond those in sight. */
const MOUNTED_HEIGHTS = 3;

interface ContactPickSheetProps {
  visible: boolean;
  onClose(): void;
  /** The sheet does not close itself. */
  onPick(card: ContactCard): void;
}

export function ContactPickSheet({ visible, onClose, onPick }: ContactPickSheetProps) {
  const styles = useStyles();
  // Held here and not in `People`, whose state is lost at each change of its key. Moved down
  // there, the book would be read again at every opening.
  const book = usePhoneBookOnceShown(visible);
  // The card that explains the phone book lies under every modal window, so the sheet makes way for it.
  const isDisclosing = useContactsDisclosurePrompt((state) => state.visible);
  // The key changes with `visible`, which drops the last search text. It leaves `isDisclosing` out
  // on purpose of that rule: making way for the disclosure is not a new opening.
  return (
    <BottomSheet visible={visible && !isDisclosing} onClose={onClose} sheetStyle={styles.sheet}>
      <View style={styles.handle} />
      <People key={String(visible)} book={book} onPick={onPick} />
    </BottomSheet>
  );
}

/**
 * Returns an empty list until the book has been read, so the app's own contacts can be shown
 * without waiting for it.
 */
function usePhoneBookOnceShown(visible: boolean): readonly PhoneBookPerson[] {
  const [book, setBook] = useState<PhoneBookPerson[]>([]);
  const wasAsked = useRef(false);
  useEffect(() => {
    if (!visible || wasAsked.current) return;
    // Set before the read and not after it, so that closing and reopening during a slow read does
    // not start a second one.
    wasAsked.current = true;
    void listPhoneBookContacts().then(setBook);
  }, [visible]);
  return book;
}

function People({ book, onPick }: { book: readonly PhoneBookPerson[]; onPick(card: ContactCard): void }) {
  const styles = useStyles();
  const end = useSheetEnd();
  const [searchText, setSearchText] = useState("");
  const contacts = useContactsStore((state) => state.contacts);
  const cards = useContactCards();
  // Two steps, so that a keystroke repeats only the filtering. The rows, and the folded names in
  // them, are rebuilt only when a source changes.
  const rows = useMemo(() => buildPickRows(cards, contacts, book), [cards, contacts, book]);
  const sections = useMemo(() => pickSections(rows, searchText), [rows, searchText]);
  const latestPick = useLatest(onPick);
  // Keeps one identity for as long as the sheet's content is mounted, while the ref leads to the
  // newest `onPick`. A callback made anew at each render would defeat the `memo` of `PickRow`.
  const pick = useCallback((card: ContactCard) => latestPick.current(card), [latestPick]);

  return (
    <>
      <View style={styles.search}>
        <SearchField
          value={searchText}
          onChangeText={setSearchText}
          placeholder={t("chats.contactPick.searchPlaceholder")}
        />
      </View>
      <SectionList
        testID="contactPickList"
        sections={sections}
        renderSectionHeader={({ section }) => (
          <PanelCaption>{t(`chats.contactPick.${section.key}Section`)}</PanelCaption>
        )}
        renderItem={({ item }) => <PickRow row={item} onPick={pick} />}
        ItemSeparatorComponent={Divider}
        ListEmptyComponent={
          <EmptyState title={t("chats.contactPick.emptyTitle")} hint={t("chats.contactPick.emptyHint")} />
        }
        stickySectionHeadersEnabled={false}
        windowSize={MOUNTED_HEIGHTS}
        keyboardShouldPersistTaps="handled"
        style={end.list}
        contentContainerStyle={[styles.content, end.content]}
      />
    </>
  );
}

/**
 * Filtering passes on the same row objects, so a row that stays mounted through a keystroke gets
 * equal props and is not rendered again.
 */
const PickRow = memo(function PickRow(props: { row: ContactPickRow; onPick(card: ContactCard): void }) {
  const { row, onPick } = props;
  if (row.kind === "book") {
    // Only the first number is shown, but the whole person goes into the card: with phones "1" and
    // "2" the row reads "1" and the card carries both.
    const { name, phones } = row.person;
    return (
      <ListRow
        variant="flat"
        title={name}
        subtitle={phones[0]}
        left={<Avatar name={name} size={PERSON_AVATAR_SIZE} />}
        onPress={() => onPick(pickFromPhoneBookPerson(row.person))}
      />
    );
  }
  // `phone` may be undefined, when no contact entry with a number belongs to the card's user.
  const { card, phone } = row;
  return <PersonRow card={card} onPress={() => onPick(pickFromZunaContact(card, phone))} />;
});

/**
 * Declared outside `People` so that the list sees the same component type at each render and does
 * not remount the separators.
 */
function Divider() {
  return <PanelDivider inset={spacing.lg + PERSON_AVATAR_SIZE + spacing.md} />;
}

/**
 * The sheet has a fixed share of the height, so it does not shrink as a search leaves fewer rows.
 * `flexGrow` lets the empty state fill the whole list.
 */
const useStyles = makeStyles(({ colors }) => ({
  sheet: { height: "80%" },
  handle: { alignSelf: "center", width: 36, height: 4, borderRadius: 2, backgroundColor: colors.border },
  search: { paddingHorizontal: spacing.lg, paddingTop: spacing.md, paddingBottom: spacing.xs },
  content: { flexGrow: 1 },
}));
