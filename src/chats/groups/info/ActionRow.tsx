/*
 * Fixes the look of a ListRow for use inside panels; variant, density and title weight come after
 * the spread, and callers pass only the five picked props.
 */
import { spacing } from "../../../foundation/theme";
import { View } from "../../../foundation/trackedToolkit";
import type { ListRowProps } from "../../../uikit/rows/ListRow";
import { ListRow } from "../../../uikit/UiKit";

/** A one-line row of a panel. */
export function ActionRow(
  props: Pick<ListRowProps, "title" | "titleColor" | "right" | "chevron" | "onPress">,
) {
  return (
    <View style={{ paddingVertical: spacing.xs }}>
      <ListRow {...props} variant="flat" dense regularTitle />
    </View>
  );
}
