/*
 * Draws a text as a QR code that scales to the asked size. The matrix is computed anew only when
 * the text changes, not on a change of size or colour.
 */
import { useMemo } from "react";
import { t } from "../../foundation/i18n/translate";
import { View } from "../../foundation/trackedToolkit";
import { qrMatrix } from "../../platform/qrMatrix";
import { Path, Rect, Svg } from "../../platform/svg";

interface QrCodeProps {
  value: string;
  size: number;
  color?: string;
  background?: string;
}

/** The blank border that scanners need. */
const QUIET_MODULES = 4;

export function QrCode({ value, size, color = "#000000", background = "#FFFFFF" }: QrCodeProps) {
  const matrix = useMemo(() => qrMatrix(value), [value]);
  const origin = -QUIET_MODULES;
  // The view box counts in modules and starts at -4, so the border needs no shift of the path. A
  // matrix of 21 gives a side of 29.
  const side = matrix.size + 2 * QUIET_MODULES;
  return (
    <View
      accessibilityRole="image"
      accessibilityLabel={t("common.qrCode")}
      style={{ width: size, height: size }}
    >
      <Svg width={size} height={size} viewBox={`${origin} ${origin} ${side} ${side}`}>
        <Rect x={origin} y={origin} width={side} height={side} fill={background} />
        <Path d={matrix.path} fill={color} />
      </Svg>
    </View>
  );
}
