import { type ComponentType, useId } from "react";
import { ClipPath, G, Path, Svg } from "../../platform/svg";
import type { Drawing } from "./drawing";

export interface IconProps {
  color: string;
  size: number;
}

export type IconComponent = ComponentType<IconProps>;

const GRID = 24;
const STROKE_UNITS = 1.8;
/** Thinner than this, a small icon fades beside the text that it stands in. */
const MIN_STROKE_POINTS = 1.25;

const STRIKE = "M3.5 3.5l17 17";
/** This clip is the whole grid except a band along the strike, which keeps the strike clear of the glyph. */
const BESIDE_STRIKE = "M0 0l24 24H0zM3.8 0H24v20.2z";

export function icon(drawing: Drawing): IconComponent {
  return (props) => <Glyph {...props} drawing={drawing} />;
}

/** An icon with a second form, which the boolean property `flag` switches to. */
export function iconWith<Flag extends string>(
  flag: Flag,
  plain: Drawing,
  flagged: Drawing,
): ComponentType<IconProps & Partial<Record<Flag, boolean>>> {
  return (props) => <Glyph color={props.color} size={props.size} drawing={props[flag] ? flagged : plain} />;
}

function Glyph({ color, size, drawing: { line, solid, struck } }: IconProps & { drawing: Drawing }) {
  const clipId = useId();
  const shapes = (
    <>
      {solid && <Path d={solid.join("")} fill={color} stroke="none" />}
      {line && <Path d={line.join("")} />}
    </>
  );
  return (
    <Svg
      aria-hidden
      width={size}
      height={size}
      viewBox={`0 0 ${GRID} ${GRID}`}
      style={UNSHRINKABLE}
      fill="none"
      stroke={color}
      strokeWidth={Math.max(STROKE_UNITS, (MIN_STROKE_POINTS * GRID) / size)}
      strokeLinecap="round"
      strokeLinejoin="round"
    >
      {struck ? (
        <>
          <ClipPath id={clipId}>
            <Path d={BESIDE_STRIKE} />
          </ClipPath>
          <G clipPath={`url(#${clipId})`}>{shapes}</G>
          <Path d={STRIKE} />
        </>
      ) : (
        shapes
      )}
    </Svg>
  );
}

/**
 * Unlike a view, a bare SVG shrinks beside a long text and lies under positioned siblings; this style
 * prevents both.
 */
const UNSHRINKABLE = { flexShrink: 0, position: "relative" } as const;
