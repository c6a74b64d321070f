/*
 * Shows a row of emoji beside an anchor and reports each choice with a count: a tap sends a single
 * reaction, a long press a series. Every choice passes through one send function, which tells the
 * owner of the interaction, restarts the idle countdown and then hands over the reaction. The
 * countdown and the back key both end in the owner's onClose, so the palette never hides itself.
 */
import { type ComponentRef, useEffect, useEffectEvent, useRef, useState } from "react";
import { t } from "../../../foundation/i18n/translate";
import { motion, spacing } from "../../../foundation/theme";
import { Animated, Pressable, StyleSheet, Text, View } from "../../../foundation/trackedToolkit";
import { setTimer } from "../../../platform/clock";
import { playPoses } from "../../../platform/viewMotion";
import { animateTo, between, useAnimatedValue } from "../../../uikit/motion/animate";
import { CALL_REACTIONS, SERIES_COUNT, SINGLE_COUNT } from "../../../wire/phone";
import { CALL_UI } from "../../conference/callUi";
import type { ReactionAnchor } from "../../controls/CallControls";
import { useOverlayBackKey } from "../../controls/useOverlayBackKey";

export const LONG_PRESS_MS = 400;
export const PALETTE_IDLE_MS = 3000;

const HEIGHT = 44;
const ITEM_WIDTH = 40;
/** The emoji grows in about a third of the time, and shrinks in the rest. */
const POP = [{ scale: 1 }, { scale: 1.5 }, { scale: 1.25 }, { scale: 1 }];
const POP_MS = 250;

interface CallReactionPaletteProps {
  anchor: ReactionAnchor;
  onReact(emoji: string, count: number): void;
  onClose(): void;
  onInteract(): void;
}

/** Stays open after a reaction, and closes when it has been left alone for a while. */
export function CallReactionPalette({ anchor, onReact, onClose, onInteract }: CallReactionPaletteProps) {
  const entrance = useAnimatedValue(0);
  // The object matters more than its number. Each reaction sets a new object with the same 3000
  // ms, which React sees as a change, so the countdown effect runs again. A bare number would be
  // equal to the last one, and the first countdown would run on.
  const [idle, setIdle] = useState({ ms: PALETTE_IDLE_MS });
  // The timer calls the newest onClose, yet a parent that passes a new function at each render
  // does not restart the countdown.
  const close = useEffectEvent(onClose);
  useEffect(() => animateTo(entrance, 1, motion.enter).start(), [entrance]);
  useEffect(() => setTimer(() => close(), idle.ms), [idle]);
  useOverlayBackKey(true, onClose);

  function send(emoji: string, count: number): void {
    onInteract();
    setIdle({ ms: PALETTE_IDLE_MS });
    onReact(emoji, count);
  }

  // The anchor gives the vertical centre, so half the height comes off: a centerY of 300 puts the
  // top at 278.
  const place = { left: anchor.left, top: anchor.centerY - HEIGHT / 2 };
  const growth = { opacity: entrance, transform: [{ scale: between(entrance, 0.9, 1) }] };
  return (
    <Animated.View style={[styles.palette, place, growth]}>
      {CALL_REACTIONS.map((emoji) => (
        <Item key={emoji} emoji={emoji} onSend={(count) => send(emoji, count)} />
      ))}
    </Animated.View>
  );
}

function Item({ emoji, onSend }: { emoji: string; onSend(count: number): void }) {
  const face = useRef<ComponentRef<typeof View>>(null);
  const sendOne = () => onSend(SINGLE_COUNT);
  // The pop plays on the inner view, because the Pressable has a pressed scale of its own. While
  // the finger is down the two multiply. Pressable does not call onPress after a handled long
  // press, so a hold sends the series without an extra single reaction.
  function sendSeries(): void {
    playPoses(face.current, POP, { durationMs: POP_MS });
    onSend(SERIES_COUNT);
  }

  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={t(`call.reaction.${emoji}`) ?? emoji}
      accessibilityActions={[{ name: "activate" }, { name: "longpress", label: t("call.reactionsSeries") }]}
      onAccessibilityAction={({ nativeEvent }) =>
        nativeEvent.actionName === "longpress" ? sendSeries() : sendOne()
      }
      delayLongPress={LONG_PRESS_MS}
      onPress={sendOne}
      onLongPress={sendSeries}
      style={({ pressed }) => [styles.item, pressed && styles.pressed]}
    >
      <View ref={face}>
        <Text allowFontScaling={false} selectable={false} style={styles.emoji}>
          {emoji}
        </Text>
      </View>
    </Pressable>
  );
}

/**
 * The scale grows from the left centre, the edge that sits at the anchor. Items may shrink below
 * their 40 points once the row reaches its maximum width.
 */
const styles = StyleSheet.create({
  palette: {
    position: "absolute",
    height: HEIGHT,
    // On the narrowest phones the items move closer together.
    maxWidth: "77%",
    flexDirection: "row",
    paddingHorizontal: spacing.xs,
    borderRadius: HEIGHT / 2,
    backgroundColor: CALL_UI.paletteSurface,
    transformOrigin: "left center",
  },
  item: { width: ITEM_WIDTH, flexShrink: 1, alignItems: "center", justifyContent: "center" },
  pressed: { transform: [{ scale: 1.35 }] },
  emoji: { fontSize: 24 },
});
