/*
 * Previews one category at a time, with chips to switch and two ways to the full screen. The
 * counts decide which chips exist, and these together with the user's choice settle the category.
 * That in turn sets how many entries are asked for and whether they form a grid or divided rows.
 * Tiles are sized from the measured width, so they can appear only after the container has been
 * laid out.
 */
import { Fragment, useState } from "react";
import { t } from "../../foundation/i18n/translate";
import { StyleSheet, View } from "../../foundation/trackedToolkit";
import { useMainNavigation } from "../../routes/routes";
import { useLayoutSize } from "../../uikit/heroes/useLayoutSize";
import { ListRow, Panel, PanelDivider, TabChips } from "../../uikit/UiKit";
import { SharedEntry } from "./SharedEntry";
import { TILE_COLUMNS } from "./SharedMediaTile";
import { useSharedCounts, useSharedMedia } from "./sharedMediaHooks";
import { SHARED_MEDIA_CATEGORIES, type SharedMediaCategory } from "./sharedMediaLoading";
import { entryKey } from "./sharedRows";
import { sharedTabItems } from "./sharedTabs";
import { useSharedMediaActions } from "./useSharedMediaActions";

/**
 * Six media fill two rows of three tiles.
 */
const PREVIEW_SIZES: Record<SharedMediaCategory, number> = { media: 6, files: 3, links: 3 };
/**
 * Used by both the style and the tile size, which must agree or a row of tiles no longer fits.
 */
const GRID_PADDING = 1;

/** The newest media, files and links of a conversation, for its info page. Without any it draws nothing. */
export function SharedMediaSection({ conversationId, title }: { conversationId: string; title: string }) {
  const navigation = useMainNavigation();
  const counts = useSharedCounts(conversationId);
  const [chosen, choose] = useState<SharedMediaCategory>("media");
  const tabs = SHARED_MEDIA_CATEGORIES.filter((key) => counts[key] > 0);
  // A choice without entries gives way to the first tab that has some: "media" becomes "files"
  // when only files exist. The choice itself is kept, so it applies again once it has entries.
  // With no tabs it still serves as a valid category for the hooks below.
  const category = tabs.includes(chosen) ? chosen : (tabs[0] ?? chosen);
  const { entries } = useSharedMedia(conversationId, category, PREVIEW_SIZES[category]);
  const { overlays, ...actions } = useSharedMediaActions(conversationId, title);
  const grid = useLayoutSize();

  const isGrid = category === "media";
  // A width of 360 gives floor(358 / 3) = 119. Rounding up to 120 would need 360 and wrap the
  // third tile.
  const tileSize = Math.floor((grid.width - 2 * GRID_PADDING) / TILE_COLUMNS);
  // At a width of 0 the tile size is -1, so the tiles wait. The container is drawn all the same,
  // since its layout supplies the width.
  const shown = isGrid && tileSize <= 0 ? [] : entries;
  const openAll = () => navigation.navigate("SharedMedia", { conversationId, title, category });

  return (
    <>
      {tabs.length > 0 && (
        <Panel caption={t("sharedMedia.title")} onCaptionPress={openAll}>
          <TabChips<SharedMediaCategory>
            items={sharedTabItems(counts, tabs)}
            active={category}
            onChange={choose}
          />
          <View style={isGrid && styles.grid} onLayout={grid.onLayout} testID="shared-preview">
            {shown.map((entry, index) => (
              <Fragment key={entryKey(entry)}>
                {!isGrid && index > 0 && <PanelDivider />}
                <SharedEntry {...actions} category={category} entry={entry} tileSize={tileSize} />
              </Fragment>
            ))}
          </View>
          {counts[category] > entries.length && (
            <>
              <PanelDivider />
              <ListRow
                variant="flat"
                dense
                chevron
                regularTitle
                title={t("sharedMedia.showAll", { count: counts[category] })}
                onPress={openAll}
              />
            </>
          )}
        </Panel>
      )}
      {overlays}
    </>
  );
}

const styles = StyleSheet.create({ grid: { flexDirection: "row", flexWrap: "wrap", padding: GRID_PADDING } });
