/*
 * Offers the colours of the palette as round swatches, and behind one more swatch a slider for a
 * free hue. The row holds no colour itself: a tap or a slide reports a hex string to the owner,
 * and the colour that comes back decides which swatch looks chosen. Its own state is whether the
 * hue slider has taken the place of the palette. The wheel and the bar are painted on canvases
 * with the same series of hue stops.
 */
import { type ReactNode, useState } from "react";
import { t } from "../../../foundation/i18n/translate";
import { KeepRound } from "../../../foundation/theme/consoleChrome";
import { Pressable, StyleSheet, View } from "../../../foundation/trackedToolkit";
import { CanvasView } from "../../../platform/canvasView";
import { SLIDER_INSET } from "../../../platform/slider";
import { HUE_STOPS, hexToHue, hueToHex, PALETTE } from "../document/colors";
import type { Size } from "../document/geometry";
import { type Canvas, fillDisc } from "../ink/raster";
import { DISABLED_OPACITY, EDITOR_COLORS } from "./editorColors";
import { StableSlider } from "./StableSlider";

/**
 * Half of this is the corner radius of both the swatch and its ring, which makes them circles.
 */
const SWATCH_SIZE = 28;
const HUE_BAR_HEIGHT = 6;

interface ColorRowProps {
  color: string;
  /**
   * A tap on a palette swatch calls this once, with neither of the two callbacks below around it;
   * a slide of the hue calls it for its values.
   */
  onColor(hex: string): void;
  /** These two frame a slide of the hue. */
  onColorStart?(): void;
  onColorEnd?(): void;
  disabled?: boolean;
}

export function ColorRow({ color, onColor, onColorStart, onColorEnd, disabled = false }: ColorRowProps) {
  const [expanded, setExpanded] = useState(false);
  // Strings are compared exactly, so a palette colour that is written in another letter case would
  // count as custom.
  const isCustom = PALETTE.every(({ hex }) => hex !== color);

  // Disabling shows the palette again but leaves `expanded` as it is, so the hue row comes back
  // once the controls are enabled. It is then mounted anew and reads its hue from the current
  // colour.
  if (expanded && !disabled) {
    return (
      <HueRow
        color={color}
        onChange={onColor}
        onChangeStart={onColorStart}
        onChangeEnd={onColorEnd}
        onBack={() => setExpanded(false)}
      />
    );
  }
  return (
    <View style={[styles.row, disabled && styles.disabled]}>
      {PALETTE.map(({ id, hex }) => (
        <Swatch
          key={id}
          label={t(`photoEdit.color.${id}`)}
          color={hex}
          selected={hex === color}
          disabled={disabled}
          onPress={() => onColor(hex)}
        />
      ))}
      <Swatch
        label={t("photoEdit.colorCustom")}
        selected={isCustom}
        expanded={expanded}
        disabled={disabled}
        onPress={() => setExpanded(true)}
      >
        <CanvasView
          style={StyleSheet.absoluteFill}
          deps={[color]}
          draw={(canvas, size) => drawHueWheel(canvas, size, isCustom ? color : undefined)}
        />
      </Swatch>
    </View>
  );
}

interface HueRowProps {
  color: string;
  onChange(hex: string): void;
  onChangeStart?(): void;
  onChangeEnd?(): void;
  onBack(): void;
}

/**
 * The hue is read from the colour once, on mounting, and from then on it lives here as a number
 * from 0 to 360. A colour that the owner changes by other means while this row is open recolours
 * the swatch, but does not move the thumb.
 */
function HueRow({ color, onChange, onChangeStart, onChangeEnd, onBack }: HueRowProps) {
  // Both ends of the bar are red, so the colour alone cannot tell where the thumb is.
  const [hue, setHue] = useState(() => hexToHue(color));
  return (
    <View style={styles.row}>
      <Swatch label={t("photoEdit.colorPalette")} color={color} selected onPress={onBack} />
      <View style={styles.hueTrack}>
        <CanvasView style={StyleSheet.absoluteFill} deps={[]} draw={drawHueBar} />
        <StableSlider
          accessibilityLabel={t("photoEdit.hue")}
          value={hue}
          maximumValue={360}
          step={1}
          minimumTrackTintColor="transparent"
          maximumTrackTintColor="transparent"
          thumbTintColor={EDITOR_COLORS.content}
          onSlidingStart={onChangeStart}
          onValueChange={(next) => {
            // The number is kept beside the hex string that goes to the owner, because hex cannot
            // tell 0 from 360 and the thumb would jump between the ends.
            setHue(next);
            onChange(hueToHex(next));
          }}
          onSlidingComplete={onChangeEnd}
        />
      </View>
    </View>
  );
}

interface SwatchProps {
  label: string;
  /**
   * Left out for the custom swatch, whose face is painted by its children.
   */
  color?: string;
  selected: boolean;
  /**
   * Only the custom swatch passes it; on the others the attribute stays undefined, as they open
   * nothing.
   */
  expanded?: boolean;
  disabled?: boolean;
  onPress(): void;
  children?: ReactNode;
}

/**
 * The ring comes after the children and so lies over them. It fills the swatch by flex, so a child
 * has to be positioned absolutely, as the hue wheel is, or it would take room from the ring.
 */
function Swatch({ label, color, selected, expanded, disabled, onPress, children }: SwatchProps) {
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={label}
      aria-pressed={selected}
      aria-expanded={expanded}
      disabled={disabled}
      hitSlop={6}
      onPress={onPress}
    >
      <KeepRound>
        <View style={[styles.swatch, selected && styles.enlarged, { backgroundColor: color }]}>
          {children}
          <View style={[styles.ring, selected && styles.chosenRing]} />
        </View>
      </KeepRound>
    </Pressable>
  );
}

/**
 * Spreads the stops evenly from 0 to 1 and hands back the same gradient, changed in place. The
 * first and the last stop land exactly on the ends: of seven stops, the fourth would sit at 3 / 6
 * = 0.5. It needs at least two stops, since one alone would divide by zero.
 */
function throughHues(gradient: CanvasGradient): CanvasGradient {
  HUE_STOPS.forEach((hex, index) => gradient.addColorStop(index / (HUE_STOPS.length - 1), hex));
  return gradient;
}

/**
 * Takes the radius from the width alone, which relies on the swatch being square. At 28 points the
 * wheel has a radius of 14, and a custom colour covers its middle with a disc of radius 7. Without
 * a chosen colour the wheel stays whole.
 */
function drawHueWheel(canvas: Canvas, { width }: Size, chosen: string | undefined): void {
  const radius = width / 2;
  const center = { x: radius, y: radius };
  fillDisc(canvas, center, radius, throughHues(canvas.createConicGradient(0, radius, radius)));
  if (chosen) fillDisc(canvas, center, radius / 2, chosen);
}

/**
 * Bar and gradient are inset like the travel of the thumb, so the hue under the thumb's centre is
 * the one that it stands for. On a track 48 high the bar begins at (48 - 6) / 2 = 21.
 */
function drawHueBar(canvas: Canvas, { width, height }: Size): void {
  canvas.fillStyle = throughHues(canvas.createLinearGradient(SLIDER_INSET, 0, width - SLIDER_INSET, 0));
  canvas.beginPath();
  canvas.roundRect(
    SLIDER_INSET,
    (height - HUE_BAR_HEIGHT) / 2,
    width - 2 * SLIDER_INSET,
    HUE_BAR_HEIGHT,
    HUE_BAR_HEIGHT / 2,
  );
  canvas.fill();
}

/**
 * A chosen swatch grows by a transform, from 28 to about 32 points, which leaves the layout alone,
 * so its neighbours do not shift.
 */
const styles = StyleSheet.create({
  row: {
    height: 48,
    flexDirection: "row",
    alignItems: "center",
    justifyContent: "space-between",
    paddingHorizontal: 16,
  },
  disabled: { opacity: DISABLED_OPACITY },
  hueTrack: { flex: 1, height: 48, marginLeft: 8, justifyContent: "center" },
  swatch: { width: SWATCH_SIZE, height: SWATCH_SIZE, borderRadius: SWATCH_SIZE / 2 },
  enlarged: { transform: [{ scale: 1.15 }] },
  ring: { flex: 1, borderRadius: SWATCH_SIZE / 2, borderWidth: 1, borderColor: EDITOR_COLORS.hairline },
  chosenRing: { borderWidth: 2, borderColor: EDITOR_COLORS.content },
});
