/*
 * Lays out the buttons of a call as a column, a lying row or a bar, and routes their presses to
 * the caller. Layout and the interaction callback reach the buttons through a context, so a press
 * reports an interaction before it runs its own action. A microphone or camera control that is
 * unavailable brings up a hint instead of acting; the hint state lives in the top component and is
 * handed down to the camera controls. The reactions button measures its own place first, so that
 * the caller can put the palette beside or above it.
 */
import { type ComponentRef, createContext, type Ref, type RefObject, use, useRef } from "react";
import { bestEffort } from "../../foundation/async/bestEffort";
import { t } from "../../foundation/i18n/translate";
import { fontSize, lineHeight, radius, spacing } from "../../foundation/theme";
import { Linking, Pressable, StyleSheet, Text, View } from "../../foundation/trackedToolkit";
import { InertView } from "../../platform/inertView";
import { useSafeAreaInsets } from "../../platform/safeArea";
import { useIsWindowLow } from "../../uikit/frames/useIsWindowLow";
import {
  IconCameraFlip,
  type IconComponent,
  IconMic,
  IconMicOff,
  IconSmile,
  IconUsers,
  IconVideo,
  IconVideoOff,
} from "../../uikit/UiKit";
import { CALL_UI } from "../conference/callUi";
import type { CallSnapshot } from "../conference/snapshot";
import { audioRouteIcon, CONTROL_ICON_SIZE, soundButtonLabel } from "./audioRoutes";
import { CallControlButton, type CallControlButtonProps } from "./CallControlButton";
import { type ControlHint, useControlHint } from "./controlHint";
import { HangUpIcon } from "./HangUpIcon";

type ViewHandle = ComponentRef<typeof View>;

/** The point, in the anchor container, at which the palette's left edge has its middle. */
export interface ReactionAnchor {
  left: number;
  centerY: number;
}

interface CallControlsProps {
  snapshot: CallSnapshot;
  /** A column at the lower left, or a bar along the bottom. A low window lays the column down, and has no labels. */
  layout?: "column" | "bar";
  /**
   * Takes away the flip button along with the camera button.
   */
  hideCamera?: boolean;
  onToggleMic(): void;
  /**
   * When it is missing the button is still drawn, and a press only reports the interaction;
   * `hideCamera` is what removes it.
   */
  onToggleCamera?(): void;
  onFlipCamera?(): void;
  /** Without it there is no such button. */
  onParticipants?(): void;
  onOpenAudioSheet(): void;
  /** Without it there is no such button. */
  onReactions?(anchor: ReactionAnchor): void;
  /**
   * Should hold an ancestor of the controls, as the anchor is measured against it. While it is
   * unset or empty, `onReactions` is not called.
   */
  anchorContainerRef?: RefObject<ViewHandle | null>;
  /** While false, the button keeps its place but is not there for anybody. */
  reactionsVisible?: boolean;
  reactionsOpen?: boolean;
  onHangup(): void;
  /** Called at every press and every hint. */
  onInteract?(): void;
}

/**
 * Spares the inner components the layout props. The default value only matters for a component
 * drawn outside the provider in `CallControls`.
 */
const Shared = createContext({ isBar: false, isLow: false, onInteract: () => {} });

/**
 * Takes the icon now and the colour later, because the colour depends on the state and is picked
 * by `CallControlButton`.
 */
const drawing = (Icon: IconComponent) => (color: string) => <Icon color={color} size={CONTROL_ICON_SIZE} />;

/**
 * `isBar` and `isLow` are independent. A low window turns the column into a row, while a bar stays
 * a bar but loses its captions and some of its padding.
 */
export function CallControls(props: CallControlsProps) {
  const { snapshot, hideCamera, onParticipants, onInteract = () => {} } = props;
  const isBar = props.layout === "bar";
  const isLow = useIsWindowLow();
  const insets = useSafeAreaInsets();
  const hints = useControlHint(onInteract);

  // The bar touches the screen edges so that its background fills them, and pays the insets as
  // padding instead. The column has no background and is moved in by the insets. Its `right: 0`
  // leaves room for a hint wider than one button.
  const place = isBar
    ? { left: 0, right: 0, bottom: 0 }
    : { left: insets.left + CALL_UI.columnInset, right: 0, bottom: insets.bottom + spacing.xl };
  const barPadding = {
    paddingLeft: insets.left + spacing.sm,
    paddingRight: insets.right + spacing.sm,
    paddingTop: isLow ? spacing.sm : spacing.lg,
    paddingBottom: insets.bottom + (isLow ? spacing.sm : spacing.lg),
  };

  // The hint goes away on any press, with or without settings to open, and does not wait for the
  // settings to appear.
  function pressHint({ showSettings }: ControlHint): void {
    onInteract();
    if (showSettings) bestEffort(Linking.openSettings(), "[call] настройки не открылись:");
    hints.hide();
  }

  // Participants, sound and hang-up pass a fixed `on`, so no call state disables them. The
  // microphone passes its own state, and is disabled only while that is pending.
  return (
    <Shared value={{ isBar, isLow, onInteract }}>
      <View style={[styles.controls, place]}>
        {hints.hint && <HintBubble hint={hints.hint} onPress={pressHint} />}
        <View style={isBar ? [styles.bar, barPadding] : [styles.column, isLow && styles.lyingColumn]}>
          <Control
            state={snapshot.mic}
            accessibilityLabel={t("call.mic")}
            renderIcon={drawing(IconMic)}
            renderIconOff={drawing(IconMicOff)}
            onPress={() =>
              snapshot.mic === "unavailable" ? hints.explain("microphone") : props.onToggleMic()
            }
          />
          {!hideCamera && <CameraControls {...props} hints={hints} />}
          {onParticipants && (
            <Control
              state="on"
              accessibilityLabel={t("groupCall.participants")}
              renderIcon={drawing(IconUsers)}
              onPress={onParticipants}
            />
          )}
          <Control
            state="on"
            accessibilityLabel={soundButtonLabel(snapshot.audioRoute)}
            renderIcon={(color) => audioRouteIcon(snapshot.audioRoute, color)}
            onPress={props.onOpenAudioSheet}
          />
          {props.onReactions && <ReactionsControl {...props} />}
          {!isBar && <View style={isLow ? styles.uprightDivider : styles.divider} />}
          <Control
            state="on"
            tone="danger"
            accessibilityLabel={t("call.hangup")}
            caption={t("groupCall.leave")}
            renderIcon={(color) => <HangUpIcon color={color} size={CONTROL_ICON_SIZE} />}
            onPress={props.onHangup}
          />
        </View>
      </View>
    </Shared>
  );
}

/**
 * The two buttons explain themselves differently. For the camera the reason must be looked up from
 * the permission, hence `explain`; the flip has one fixed text and no use for settings, hence
 * `show`. The flip takes its look from `flipEnabled`, not from the camera state.
 */
function CameraControls(props: CallControlsProps & { hints: ReturnType<typeof useControlHint> }) {
  const { snapshot, hints, onToggleCamera, onFlipCamera } = props;
  const askForCamera = () => hints.show({ text: t("call.flipNeedsCamera"), showSettings: false });
  return (
    <>
      <Control
        state={snapshot.camera}
        accessibilityLabel={t("call.camera")}
        renderIcon={drawing(IconVideo)}
        renderIconOff={drawing(IconVideoOff)}
        onPress={() => (snapshot.camera === "unavailable" ? hints.explain("camera") : onToggleCamera?.())}
      />
      <Control
        state={snapshot.flipEnabled ? "on" : "unavailable"}
        accessibilityLabel={t("call.flipCamera")}
        renderIcon={drawing(IconCameraFlip)}
        onPress={() => (snapshot.flipEnabled ? onFlipCamera?.() : askForCamera())}
      />
    </>
  );
}

/**
 * Hidden, it stays mounted and see-through, so its neighbours do not move. An open palette gives
 * it the `off` look; with no `renderIconOff` the smile stays, and screen readers are told no
 * pressed state.
 */
function ReactionsControl(props: CallControlsProps) {
  const { onReactions, anchorContainerRef, reactionsVisible = true, reactionsOpen } = props;
  const { isLow } = use(Shared);
  // Points at the wrapper that `Control` draws. In a bar that is the whole slot, padding and
  // caption included, not just the round button.
  const slot = useRef<ViewHandle>(null);

  // Runs at each press rather than once, because a turned or resized window moves the button.
  function measureAnchor(): void {
    const container = anchorContainerRef?.current;
    if (!container) return;
    slot.current?.measureLayout(container, (x, y, width, height) => {
      // With a button at x 16, y 300, sized 48 by 48, and a gap of 12, `beside` is left 16 + 48 +
      // 6 = 70, centre 324. `above` is left 16, centre 300 - 24 - 6 = 270: a palette as tall as
      // the button then ends at 294, 6 over its top.
      const beside = { left: x + width + CALL_UI.buttonGap / 2, centerY: y + height / 2 };
      const above = { left: x, centerY: y - height / 2 - CALL_UI.buttonGap / 2 };
      onReactions?.(isLow ? above : beside);
    });
  }

  return (
    <InertView
      inert={!reactionsVisible}
      aria-hidden={!reactionsVisible}
      style={!reactionsVisible && styles.away}
    >
      <Control
        ref={slot}
        state={reactionsOpen ? "off" : "on"}
        accessibilityLabel={t("call.reactions")}
        renderIcon={drawing(IconSmile)}
        onPress={measureAnchor}
      />
    </InertView>
  );
}

/**
 * `ref` and `caption` are taken out here and do not reach `CallControlButton`. The caption
 * replaces the accessibility label only as visible text; a screen reader still gets the label of
 * the button.
 */
function Control({
  ref,
  caption,
  ...button
}: CallControlButtonProps & { ref?: Ref<ViewHandle>; caption?: string }) {
  const { isBar, isLow, onInteract } = use(Shared);
  // A press that ends in a hint calls `onInteract` twice, here and again when the hint is shown,
  // so the callback must bear repeats.
  function press(): void {
    onInteract();
    button.onPress();
  }
  return (
    <View ref={ref} style={isBar && styles.slot}>
      <CallControlButton {...button} onPress={press} />
      {isBar && !isLow && (
        <Text numberOfLines={1} allowFontScaling={false} adjustsFontSizeToFit style={styles.caption}>
          {caption ?? button.accessibilityLabel}
        </Text>
      )}
    </View>
  );
}

/**
 * The whole bubble can be pressed even without the settings line, which is how a plain hint is
 * dismissed early.
 */
function HintBubble({ hint, onPress }: { hint: ControlHint; onPress(hint: ControlHint): void }) {
  const { isBar } = use(Shared);
  return (
    <Pressable
      accessibilityRole="button"
      onPress={() => onPress(hint)}
      style={[styles.hint, isBar && styles.hintOverBar]}
    >
      <Text style={styles.hintText}>{hint.text}</Text>
      {hint.showSettings && <Text style={styles.caption}>{t("call.openSettings")}</Text>}
    </Pressable>
  );
}

/**
 * `box-none` on the container and the column lets touches between the buttons through to what lies
 * below. The dividers subtract `buttonGap` because the column already adds it: with an end gap of
 * 20 and a button gap of 12, a margin of 8 gives 20 on each side. `lyingColumn` sets the width to
 * undefined to undo the fixed width of the column.
 */
const styles = StyleSheet.create({
  controls: { position: "absolute", gap: CALL_UI.buttonGap, pointerEvents: "box-none" },
  column: {
    width: CALL_UI.buttonSize,
    alignItems: "center",
    gap: CALL_UI.buttonGap,
    pointerEvents: "box-none",
  },
  divider: {
    width: CALL_UI.dividerWidth,
    height: StyleSheet.hairlineWidth,
    marginVertical: CALL_UI.endGap - CALL_UI.buttonGap,
    backgroundColor: CALL_UI.divider,
  },
  lyingColumn: { width: undefined, flexDirection: "row" },
  uprightDivider: {
    width: StyleSheet.hairlineWidth,
    height: CALL_UI.dividerWidth,
    marginHorizontal: CALL_UI.endGap - CALL_UI.buttonGap,
    backgroundColor: CALL_UI.divider,
  },
  bar: {
    flexDirection: "row",
    justifyContent: "center",
    borderTopLeftRadius: 20,
    borderTopRightRadius: 20,
    backgroundColor: CALL_UI.groupBarBg,
  },
  // On a narrow phone the longest label more than fills its slot, so the labels do not grow with the type.
  // In a wide window the slots stay together.
  slot: { flex: 1, maxWidth: 160, alignItems: "center", gap: 6, paddingHorizontal: 2 },
  caption: { color: CALL_UI.headerSubText, fontSize: fontSize.xs, lineHeight: lineHeight.xs },
  away: { opacity: 0, pointerEvents: "none" },
  hint: {
    alignSelf: "flex-start",
    maxWidth: 220,
    gap: 2,
    paddingHorizontal: spacing.md,
    paddingVertical: spacing.sm,
    borderRadius: radius.sm,
    backgroundColor: CALL_UI.hintBg,
  },
  hintOverBar: { marginLeft: spacing.lg },
  hintText: { color: CALL_UI.headerText, fontSize: fontSize.sm, lineHeight: lineHeight.sm },
});
