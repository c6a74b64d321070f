/*
 * Shows the sticker packs as one long list with a strip of pack tabs below it, or a notice while
 * there are none. Opening the panel refreshes the sticker store, and what is shown follows the
 * store's packs and status. The list is laid out from lines whose offsets are computed beforehand;
 * the same offsets take a pressed tab to its pack and tell which tab is active after a scroll. A
 * pick travels from the cell through a stable handler to the host.
 */
import { useCallback, useEffect, useMemo, useRef, useState } from "react";
import type { StickerPack } from "../../chatdata/stickers/stickerPacks";
import { useStickerStore } from "../../chatdata/stickers/stickerStore";
import type { StickerRef } from "../../content/envelope/payloads";
import { t } from "../../foundation/i18n/translate";
import { fontSize, fontWeight, makeStyles, radius, spacing, useTheme } from "../../foundation/theme";
import {
  ActivityIndicator,
  FlatList,
  Pressable,
  ScrollView,
  StyleSheet,
  Text,
  View,
} from "../../foundation/trackedToolkit";
import { useLatest } from "../../foundation/useLatest";
import { TextButton } from "../../uikit/buttons/TextButton";
import { usePageColumn } from "../../uikit/frames/pageColumn";
import { PackThumb, StickerCell } from "./stickerCells";
import {
  PACK_TITLE_HEIGHT,
  packIdAt,
  STICKER_PANEL_COLUMNS,
  type StickerLine,
  stickerLines,
} from "./stickerLines";

interface StickerPanelProps {
  onPick(ref: StickerRef): void;
}

/** Fills the room that its host gives it. */
export function StickerPanel({ onPick }: StickerPanelProps) {
  // The packs decide before the status does: once there are some, the catalogue is shown even
  // while a refresh runs or after one has failed.
  const packs = useStickerStore((state) => state.packs);
  useEffect(() => void useStickerStore.getState().refresh(), []);
  return packs.length > 0 ? <Catalogue packs={packs} onPick={onPick} /> : <NoPacks />;
}

/**
 * Each status has its own view: a note with a retry after an error, a note alone when the loading
 * ended without packs, and a spinner before that.
 */
function NoPacks() {
  const { colors } = useTheme();
  const styles = useStyles();
  const { status, refresh } = useStickerStore();
  return (
    <View style={styles.empty}>
      {status === "error" && (
        <>
          <Text style={styles.note}>{t("chats.stickers.loadFailed")}</Text>
          <TextButton title={t("common.retry")} onPress={() => refresh(true)} />
        </>
      )}
      {status === "ready" && <Text style={styles.note}>{t("chats.stickers.none")}</Text>}
      {(status === "idle" || status === "loading") && <ActivityIndicator color={colors.muted} />}
    </View>
  );
}

function Catalogue({ packs, onPick }: StickerPanelProps & { packs: StickerPack[] }) {
  const styles = useStyles();
  // Rounded down, so that five cells never need more than the row has between its paddings. With a
  // column of 390 and a padding of 8, (390 - 16) / 5 = 74.8 gives 74.
  const cellSize = Math.floor((usePageColumn().width - 2 * spacing.sm) / STICKER_PANEL_COLUMNS);
  // The cell's size is also the height of a row of stickers, so a new width of the column moves
  // all the offsets and the lines are computed again.
  const lines = useMemo(() => stickerLines(packs, cellSize), [packs, cellSize]);
  const list = useRef<FlatList<StickerLine>>(null);
  // Undefined until the first scroll, and again when the list is pulled more than a point above
  // its top; the first pack's tab is active then. React skips the render when a scroll event
  // brings the same id as before.
  const [scrolledTo, setScrolledTo] = useState<string>();

  // The host renders again with every pick; a stable handler keeps the cells from rendering with it.
  const host = useLatest(onPick);
  // The cell is memoized and compares its props, so an inline handler here would render all
  // mounted cells again. The ref is read at the press, which reaches the host's newest handler.
  const pick = useCallback((ref: StickerRef) => host.current(ref), [host]);

  // The first line found for a pack is its title, because the title precedes the rows. With cells
  // of 74, a first pack of two rows puts the second one's title at 28 + 2 * 74 = 176. An id that
  // is not in the list scrolls to the top.
  function scrollToPack(packId: string): void {
    list.current?.scrollToOffset({
      offset: lines.find(({ pack }) => pack.id === packId)?.offset ?? 0,
      animated: true,
    });
  }

  return (
    <>
      <FlatList
        ref={list}
        testID="sticker-list"
        data={lines}
        getItemLayout={(_, index) => ({ index, offset: 0, length: 0, ...lines[index] })}
        keyboardShouldPersistTaps="always"
        scrollEventThrottle={16}
        onScroll={({ nativeEvent }) => setScrolledTo(packIdAt(lines, nativeEvent.contentOffset.y))}
        style={styles.list}
        renderItem={({ item: { pack, stickers } }) =>
          stickers ? (
            <View style={styles.row}>
              {stickers.map((sticker) => (
                <StickerCell key={sticker.id} pack={pack} sticker={sticker} size={cellSize} onPick={pick} />
              ))}
            </View>
          ) : (
            <View style={styles.titleLine}>
              <Text accessibilityRole="header" numberOfLines={1} style={styles.title}>
                {pack.title}
              </Text>
            </View>
          )
        }
      />
      <PackTabs packs={packs} activeId={scrolledTo ?? packs[0]?.id} onPress={scrollToPack} />
    </>
  );
}

interface PackTabsProps {
  packs: StickerPack[];
  activeId: string | undefined;
  onPress(packId: string): void;
}

/**
 * Holds no state of its own. A press asks the list to scroll, and the mark moves as the scroll
 * events come in.
 */
function PackTabs({ packs, activeId, onPress }: PackTabsProps) {
  const styles = useStyles();
  return (
    <ScrollView horizontal showsHorizontalScrollIndicator={false} style={styles.strip}>
      <View role="tablist" style={styles.tabs}>
        {packs.map((pack) => (
          <Pressable
            key={pack.id}
            role="tab"
            aria-selected={pack.id === activeId}
            accessibilityLabel={pack.title}
            hitSlop={0}
            onPress={() => onPress(pack.id)}
            style={[styles.tab, pack.id === activeId && styles.activeTab]}
          >
            <PackThumb pack={pack} />
          </Pressable>
        ))}
      </View>
    </ScrollView>
  );
}

/**
 * The list trusts the computed offsets and measures nothing, so a title line must keep the height
 * PACK_TITLE_HEIGHT and a row that of its cells. Vertical padding or a margin on the row would
 * shift the scroll targets and the active tab. The strip must not grow, or it would take height
 * from the list.
 */
const useStyles = makeStyles(({ colors }) => ({
  empty: { flex: 1, alignItems: "center", justifyContent: "center" },
  note: { color: colors.muted, fontSize: fontSize.sm },
  list: { flex: 1 },
  row: { flexDirection: "row", paddingHorizontal: spacing.sm },
  titleLine: {
    height: PACK_TITLE_HEIGHT,
    justifyContent: "flex-end",
    paddingHorizontal: spacing.lg,
    paddingBottom: spacing.xs,
  },
  title: { color: colors.muted, fontSize: fontSize.sm, fontWeight: fontWeight.semibold },
  strip: {
    flexGrow: 0,
    flexShrink: 0,
    borderTopWidth: StyleSheet.hairlineWidth,
    borderTopColor: colors.border,
  },
  tabs: { flexDirection: "row", gap: spacing.xs, paddingHorizontal: spacing.sm, paddingVertical: spacing.xs },
  tab: { width: 40, height: 40, alignItems: "center", justifyContent: "center", borderRadius: radius.sm },
  activeTab: { backgroundColor: colors.surfaceMuted },
}));
