import type { ComponentProps } from "react";
import { ScrollView } from "../../foundation/trackedToolkit";
import { useSafeAreaInsets } from "../../platform/safeArea";
import { SHEET_END } from "./BottomSheet";

/** The end of a bottom sheet whose rows may not all fit. */
export function SheetScrollView({ contentContainerStyle, ...props }: ComponentProps<typeof ScrollView>) {
  const end = useSheetEnd();
  return (
    <ScrollView {...props} style={end.list} contentContainerStyle={[contentContainerStyle, end.content]} />
  );
}

/**
 * Lets the rows of a list scroll through the sheet's bottom padding, which would otherwise cut them above the
 * edge of the screen.
 */
export function useSheetEnd() {
  const height = useSafeAreaInsets().bottom + SHEET_END;
  return { list: { marginBottom: -height }, content: { paddingBottom: height } };
}
