import { useEffect, useRef } from "react";
import { fontSize, makeStyles } from "../../../foundation/theme";
import {
  AccessibilityInfo,
  FlatList,
  Text,
  useWindowDimensions,
  View,
} from "../../../foundation/trackedToolkit";
import { isAtDesk } from "../../../platform/deskInput";
import type { MentionCandidate } from "../../../rendering/mentions/mentionCandidates";
import { UserAvatar } from "../../../uikit/UiKit";
import { SHELF_ROW_HEIGHT, Shelf, ShelfRow } from "./Shelf";

interface MentionListProps {
  candidates: readonly MentionCandidate[];
  /** The one that the Enter key of a desktop picks. */
  chosenIndex: number;
  expanded: boolean;
  onDrag(): void;
  onPick(candidate: MentionCandidate): void;
}

const COMPACT_HEIGHT = 4 * SHELF_ROW_HEIGHT;
const EXPANDED_SHARE_OF_WINDOW = 0.7;

const layoutOf = (_: unknown, index: number) => ({
  length: SHELF_ROW_HEIGHT,
  offset: SHELF_ROW_HEIGHT * index,
  index,
});

export function MentionList({ candidates, chosenIndex, expanded, onDrag, onPick }: MentionListProps) {
  const styles = useStyles();
  const { height } = useWindowDimensions();
  const list = useRef<FlatList<MentionCandidate>>(null);
  useEffect(() => {
    // A list that is not laid out yet would take its first row for one below its edge.
    if (chosenIndex === 0) list.current?.scrollToOffset({ offset: 0, animated: false });
    else list.current?.scrollToIndex({ index: chosenIndex, viewPosition: 1, animated: false });
  }, [chosenIndex]);

  const chosen = isAtDesk() ? candidates[chosenIndex] : undefined;
  const spoken = chosen && [chosen.name, chosen.userName].filter(Boolean).join(", ");
  useEffect(() => {
    // The focus stays in the input, so a screen reader would not say whom the Enter key picks.
    if (spoken) AccessibilityInfo.announceForAccessibility(spoken);
  }, [spoken]);

  return (
    <Shelf>
      <FlatList
        ref={list}
        data={candidates}
        getItemLayout={layoutOf}
        keyExtractor={({ userId }) => userId}
        keyboardShouldPersistTaps="always"
        // A browser tells of no drag, only of the scrolling that it causes.
        onScroll={onDrag}
        style={{ maxHeight: expanded ? height * EXPANDED_SHARE_OF_WINDOW : COMPACT_HEIGHT }}
        renderItem={({ item }) => (
          <ShelfRow isChosen={item === chosen} onPress={() => onPick(item)}>
            <View aria-hidden>
              <UserAvatar userId={item.userId} name={item.name} size={32} />
            </View>
            <Text numberOfLines={1} style={styles.name}>
              {item.userName && <Text style={styles.userName}>@{item.userName} </Text>}
              {item.name}
            </Text>
          </ShelfRow>
        )}
      />
    </Shelf>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  name: { flex: 1, color: colors.ink, fontSize: fontSize.md },
  userName: { color: colors.brand },
}));
