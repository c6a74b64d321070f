/*
 * Lays out the messages of an album in rows of two tiles inside one media frame. Width flows down
 * from useMediaBoxWidth to the tile sizes, while the caption, time and total size are gathered
 * from all the messages for the shared frame. Own albums also get a send bar below the grid.
 */
import { StyleSheet, View } from "../../../foundation/trackedToolkit";
import type { KindBubbleProps } from "../../bubbles/bubbleProps";
import { MEDIA_RADIUS, MediaFrame } from "../MediaFrame";
import { useMediaBoxWidth } from "../mediaBox";
import { useMediaFilesCheck } from "../mediaFilesCheck";
import { AlbumSendBar } from "./AlbumSendBar";
import { AlbumTile } from "./AlbumTile";

const GAP = 2;
const LONE_TILE_HEIGHT_SHARE = 0.6;

/** An album: a grid of tiles, its caption, and one footer for all. */
export function MediaCollageBubble(bubble: KindBubbleProps) {
  // Without a collage the message is treated as an album of one, which gives a single wide tile.
  const { message, collage: messages = [message], mine } = bubble;
  const width = useMediaBoxWidth();
  useMediaFilesCheck(messages);

  const last = messages.at(-1) ?? message;
  // A photo that could not be sent has left its caption to the next.
  const captioned = messages.find(({ body }) => body) ?? message;
  // A message without a size adds 0, and a total of 0 becomes undefined, so no size is passed on.
  const sizeBytes = messages.reduce((sum, { media }) => sum + (media?.size ?? 0), 0) || undefined;
  // Two sides and the gap fill the width: at 234 a pair tile is 116 square, and a lone tile is 234
  // by 140.
  const side = Math.round((width - GAP) / 2);
  const pairTile = { width: side, height: side };
  const loneTile = { width, height: Math.round(LONE_TILE_HEIGHT_SHARE * width) };

  return (
    <MediaFrame bubble={bubble} width={width} captioned={captioned} meta={{ sentAt: last.sentAt, sizeBytes }}>
      <View style={styles.grid}>
        {chunkRows(messages).map((row) => (
          <View key={row[0]?.msgId} style={styles.row}>
            {row.map((tile) => (
              <AlbumTile
                key={tile.msgId}
                bubble={bubble}
                message={tile}
                size={row.length > 1 ? pairTile : loneTile}
              />
            ))}
          </View>
        ))}
      </View>
      {mine && <AlbumSendBar messages={messages} onRetry={bubble.onRetrySend} />}
    </MediaFrame>
  );
}

/** The rows are pairs; of an odd number the first stands alone. */
function chunkRows<T>(items: readonly T[]): T[][] {
  // With five items odd is 1, and the slices are 0–1, 1–3 and 3–5. Math.max keeps the first start
  // from being -1, which slice would count from the end.
  const odd = items.length % 2;
  return Array.from({ length: Math.ceil(items.length / 2) }, (_, row) =>
    items.slice(Math.max(0, 2 * row - odd), 2 * row - odd + 2),
  );
}

const styles = StyleSheet.create({
  grid: { gap: GAP, overflow: "hidden", borderRadius: MEDIA_RADIUS },
  row: { flexDirection: "row", gap: GAP },
});
