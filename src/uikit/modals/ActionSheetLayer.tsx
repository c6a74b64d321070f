import type { ReactNode } from "react";
import { makeStyles, radius, spacing } from "../../foundation/theme";
import { ScrollView, StyleSheet, useWindowDimensions, View } from "../../foundation/trackedToolkit";
import { PAGE_COLUMN } from "../frames/pageColumn";
import { Backdrop } from "./Backdrop";
import { type SheetAction, SheetItem } from "./SheetItem";

export interface ActionSheetLayerProps {
  onClose(): unknown;
  items: readonly SheetAction[];
  /** Stays in place above the rows when they scroll. */
  header?: ReactNode;
  bottomInset?: number;
}

const MAX_LIST_SHARE_OF_WINDOW = 0.6;

/** An action sheet without a window of its own: it covers the view that it is placed in. */
export function ActionSheetLayer({ onClose, items, header, bottomInset = 0 }: ActionSheetLayerProps) {
  const styles = useStyles();
  const rowsHeight = Math.round(useWindowDimensions().height * MAX_LIST_SHARE_OF_WINDOW);
  const paddingBottom = spacing.sm + bottomInset;
  return (
    <View style={[StyleSheet.absoluteFill, styles.layer]}>
      <Backdrop color="rgba(0,0,0,0.4)" onPress={onClose} />
      <View style={styles.sheet}>
        {header}
        {/* The padding scrolls with the rows, so that it does not cut them above the edge of the screen. */}
        <ScrollView
          bounces={false}
          style={{ maxHeight: rowsHeight + paddingBottom }}
          contentContainerStyle={{ paddingBottom }}
        >
          {items.map((item, index) => (
            <SheetItem {...item} key={index} />
          ))}
        </ScrollView>
      </View>
    </View>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  layer: { justifyContent: "flex-end" },
  sheet: {
    ...PAGE_COLUMN,
    paddingTop: spacing.sm,
    borderTopLeftRadius: radius.lg,
    borderTopRightRadius: radius.lg,
    backgroundColor: colors.surface,
  },
}));
