import { cloneElement, type ReactElement, type ReactNode } from "react";
import { spacing } from "../../../foundation/theme";
import { type StyleProp, StyleSheet, View, type ViewStyle } from "../../../foundation/trackedToolkit";
import type { ReactionChipsProps } from "../../reactions/ReactionChips";
import { BubbleMeta, type BubbleMetaProps, MEDIA_INSET } from "./BubbleMeta";

export type ChipsElement = ReactElement<ReactionChipsProps>;

interface BubbleFooterProps {
  meta: BubbleMetaProps;
  reactions?: ChipsElement;
  /** The bubble's media reaches its edges, so the footer keeps its own distance from them. */
  inset?: boolean;
  /**
   * This is the width of the bubble's content, when it is known; the chips then wrap instead of widening the
   * bubble.
   */
  width?: number;
}

export function BubbleFooter({ meta, reactions, inset, width }: BubbleFooterProps) {
  if (!reactions) return <BubbleMeta {...meta} padded={inset} />;
  const margin = inset ? MEDIA_INSET : 0;
  return (
    <ReactionFooter
      chips={reactions}
      meta={<BubbleMeta {...meta} padded={false} />}
      style={[{ marginHorizontal: margin }, width !== undefined && { width: width - 2 * margin }]}
    />
  );
}

interface ReactionFooterProps {
  chips: ChipsElement;
  meta: ReactNode;
  style?: StyleProp<ViewStyle>;
}

/**
 * The chips, with the meta line in the corner of their last line. It flows with them instead of being
 * measured, so the row has its final height at once and the list has nothing to correct.
 */
export function ReactionFooter({ chips, meta, style }: ReactionFooterProps) {
  const trailing = <View style={styles.corner}>{meta}</View>;
  return <View style={[styles.footer, style]}>{cloneElement(chips, { trailing })}</View>;
}

const styles = StyleSheet.create({
  footer: { marginTop: spacing.xs },
  corner: { marginLeft: "auto", paddingLeft: spacing.sm, alignSelf: "flex-end" },
});
