/*
 * Shows a card of actions in a transparent modal, near the height of the touch that opened it. The
 * modal hands its safe-area insets to the card, which is rendered once to learn its height and
 * then placed by actionMenuTop. A press on the backdrop and a close request from the modal both
 * end in onClose, whereas the items have to close the menu themselves.
 */
import { type ReactNode, useState } from "react";
import { t } from "../../foundation/i18n/translate";
import { makeStyles, radius, spacing, useTheme } from "../../foundation/theme";
import { ScrollView, StyleSheet, useWindowDimensions, View } from "../../foundation/trackedToolkit";
import type { EdgeInsets } from "../../platform/safeArea";
import { AppModal } from "../../uikit/modals/AppModal";
import { Backdrop } from "../../uikit/modals/Backdrop";
import { type SheetAction, SheetItem } from "../../uikit/modals/SheetItem";
import { actionMenuTop } from "./actionMenuTop";

interface CardProps {
  /** Each closes the menu itself. */
  items: readonly SheetAction[];
  /**
   * It stands above the scrolling part and so stays in place while the actions scroll. Its height
   * is part of the measured height of the card.
   */
  header?: ReactNode;
  /** The height of the touch that opened the menu. */
  anchorY: number;
  /** The card stands on the side of its message. */
  mine: boolean;
}

/**
 * An upper limit: a narrow window gives less. If spacing.lg were 16, a window of 360 would give
 * min(340, 328) = 328, and one of 400 would give 340.
 */
const CARD_WIDTH = 340;
/** Of the window's height; more actions than fit into it scroll. */
const ACTIONS_SHARE = 0.6;

export function MessageActionMenu({
  visible,
  onClose,
  ...card
}: CardProps & { visible: boolean; onClose(): void }) {
  const { colors } = useTheme();
  return (
    <AppModal isMenu label={t("screens.menu")} visible={visible} transparent onRequestClose={onClose}>
      {(insets) => (
        <>
          <Backdrop color={colors.overlay} onPress={onClose} />
          <Card {...card} insets={insets} />
        </>
      )}
    </AppModal>
  );
}

/**
 * Until a height is known, or if it is 0, the card stays in the unmeasured style. A later layout
 * with another height, for instance after an action has dropped out, stores the new value and the
 * top is worked out again.
 */
function Card({ items, header, anchorY, mine, insets }: CardProps & { insets: EdgeInsets }) {
  const styles = useStyles();
  const { width, height: screenHeight } = useWindowDimensions();
  const [menuHeight, setMenuHeight] = useState<number>();

  // Its place depends on its height, so it is first laid out unseen.
  const place = menuHeight
    ? {
        top: actionMenuTop({
          anchorY,
          menuHeight,
          screenHeight,
          topInset: insets.top,
          bottomInset: insets.bottom,
        }),
      }
    : styles.unmeasured;

  // The card has to be rendered for onLayout to report a height, hence the invisible first pass
  // instead of null. The limit applies to the actions alone: a window 800 high lets them take 480,
  // and the header comes on top of that. Labels serve as React keys, so two items must not share
  // one.
  return (
    <View
      testID="message-menu"
      onLayout={({ nativeEvent }) => setMenuHeight(nativeEvent.layout.height)}
      style={[
        styles.card,
        mine ? styles.right : styles.left,
        { width: Math.min(CARD_WIDTH, width - 2 * spacing.lg) },
        place,
      ]}
    >
      {header && <View style={styles.header}>{header}</View>}
      <ScrollView bounces={false} style={{ maxHeight: Math.round(screenHeight * ACTIONS_SHARE) }}>
        {items.map((item, index) => (
          <View key={item.label} style={index > 0 && styles.divided}>
            <SheetItem {...item} />
          </View>
        ))}
      </ScrollView>
    </View>
  );
}

/**
 * The left and right styles fix only the side. The top comes from unmeasured or from the computed
 * place, and switching to the latter also drops the opacity of 0, which makes the card visible.
 */
const useStyles = makeStyles(({ colors }) => ({
  card: {
    position: "absolute",
    overflow: "hidden",
    borderWidth: StyleSheet.hairlineWidth,
    borderColor: colors.border,
    borderRadius: radius.lg,
    backgroundColor: colors.surface,
    boxShadow: "0 6px 24px rgba(0,0,0,0.22)",
  },
  left: { left: spacing.md },
  right: { right: spacing.md },
  unmeasured: { top: 0, opacity: 0 },
  header: { borderBottomWidth: StyleSheet.hairlineWidth, borderBottomColor: colors.border },
  divided: { borderTopWidth: StyleSheet.hairlineWidth, borderTopColor: colors.divider },
}));
