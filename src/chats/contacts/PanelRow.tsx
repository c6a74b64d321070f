import type { ReactNode } from "react";
import { spacing } from "../../foundation/theme";
import type { StyleProp, ViewStyle } from "../../foundation/trackedToolkit";
import { PanelDivider, PanelPiece } from "../../uikit/UiKit";

export const PERSON_AVATAR_SIZE = 44;

interface PanelRowProps {
  index: number;
  count: number;
  style?: StyleProp<ViewStyle>;
  children: ReactNode;
}

/** A person's row as one slice of a panel, with a divider that starts under the name. */
export function PanelRow({ index, count, style, children }: PanelRowProps) {
  const isLast = index === count - 1;
  return (
    <PanelPiece first={index === 0} last={isLast} style={style}>
      {children}
      {!isLast && <PanelDivider inset={spacing.lg + PERSON_AVATAR_SIZE + spacing.md} />}
    </PanelPiece>
  );
}
