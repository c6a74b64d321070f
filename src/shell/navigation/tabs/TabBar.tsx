/*
 * Draws the row of bottom tabs and slides it down out of sight when the shared tab-bar store says
 * it is hidden. That flag drives a transition, and its progress becomes a vertical shift measured
 * against the bar's own laid-out height. Touches go back to the navigator as events, and a
 * listener can still stop a change of tab.
 */
import { Fragment, useState } from "react";
import { fontSize, makeStyles, motion, spacing, useVariant } from "../../../foundation/theme";
import { Animated, StyleSheet, Text } from "../../../foundation/trackedToolkit";
import type { BottomTabBarProps } from "../../../platform/navigation";
import { usePageColumn } from "../../../uikit/frames/pageColumn";
import { between } from "../../../uikit/motion/animate";
import { useOnOffTransition } from "../../../uikit/motion/useOnOffTransition";
import { selectTabBarHidden, useTabBarStore } from "../../../uikit/tabBarStore";
import { Tab } from "./Tab";

/** Until the first layout: more than any bar is high, so that it slides out of sight whole. */
const ASSUMED_HEIGHT = 160;

/**
 * The ruled look draws a top line and a separator before each tab but the first, so four tabs get
 * three, and it drops the extra side padding.
 */
const LOOKS = { zuna: { isRuled: false }, console: { isRuled: true } };

export function TabBar({ state, descriptors, navigation, insets }: BottomTabBarProps) {
  const styles = useStyles();
  const { isRuled } = useVariant(LOOKS);
  const isHidden = useTabBarStore(selectTabBarHidden);
  // The bar goes when present turns false, not as soon as it is hidden; otherwise there would be
  // nothing left to slide out.
  const { progress, present } = useOnOffTransition(!isHidden, motion.enter, motion.exit);
  const [height, setHeight] = useState(ASSUMED_HEIGHT);
  const { margin } = usePageColumn();

  // The event is emitted even for the selected tab, so that listeners can react to a repeated
  // press; only the navigation is skipped then.
  function press({ key, name }: { key: string; name: string }, isSelected: boolean) {
    const event = navigation.emit({ type: "tabPress", target: key, canPreventDefault: true });
    if (!isSelected && !event.defaultPrevented) navigation.navigate(name);
  }

  // Must stay below the hooks, which React needs in the same number on every render.
  if (!present) return null;
  return (
    <Animated.View
      testID="tabBar"
      onLayout={({ nativeEvent }) => setHeight(nativeEvent.layout.height)}
      style={[
        styles.bar,
        isRuled && styles.ruled,
        isHidden && styles.untouchable,
        {
          paddingBottom: Math.max(insets.bottom, spacing.sm),
          paddingHorizontal: margin + (isRuled ? 0 : spacing.sm),
          transform: [{ translateY: between(progress, height, 0) }],
        },
      ]}
    >
      {state.routes.map((route, index) => (
        <Fragment key={route.key}>
          {isRuled && index > 0 && (
            <Text aria-hidden style={styles.separator}>
              │
            </Text>
          )}
          <Tab
            name={route.name}
            options={descriptors[route.key]?.options ?? {}}
            isSelected={index === state.index}
            onPress={() => press(route, index === state.index)}
            onLongPress={() => navigation.emit({ type: "tabLongPress", target: route.key })}
          />
        </Fragment>
      ))}
    </Animated.View>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  bar: {
    flexDirection: "row",
    alignItems: "center",
    paddingTop: spacing.sm,
    backgroundColor: colors.tabBar,
  },
  ruled: {
    borderTopWidth: 2 * StyleSheet.hairlineWidth,
    borderTopColor: colors.border,
  },
  untouchable: { pointerEvents: "none" },
  separator: { color: colors.border, fontSize: fontSize.lg },
}));
