/*
 * Turns glyph nodes into SVG elements, walking into groups recursively. A node is drawn by its
 * kind, in a paint looked up on the surrounding canvas, and is then wrapped in a moving group if
 * its tag has tracks in the motion. Still and moving glyphs share this path; the moving one takes
 * a clock once at the top and passes it down, so nested parts keep the same time.
 */
import { Fragment, type ReactNode, useMemo } from "react";
import { Circle, G, Path, Rect } from "../../../platform/svg";
import type { GlyphColor, GlyphNode } from "../drawing/nodes";
import { MotionG } from "../motion/MotionG";
import { type MotionClock, useMotionClock } from "../motion/motionClock";
import type { GlyphMotion } from "../motion/tracks";
import { type Canvas, useCanvas } from "./NeonCanvas";
import { NeonFill, NeonPath, NeonSolid, ROUND_LINE } from "./neonShapes";

interface Movement {
  motion: GlyphMotion;
  clock: MotionClock;
}

export function GlyphNodes({ nodes, movement }: { nodes: readonly GlyphNode[]; movement?: Movement }) {
  const canvas = useCanvas();
  return nodes.map((node, index) => {
    const shape = renderNode(node, canvas, movement);
    // Without a movement, a tag, or tracks for that tag, the node ends up in a plain fragment and
    // stays still.
    const tracks = node.anim === undefined ? undefined : movement?.motion[node.anim];
    if (!movement || !tracks) return <Fragment key={index}>{shape}</Fragment>;
    return (
      <MotionG key={index} tracks={tracks} clock={movement.clock}>
        {shape}
      </MotionG>
    );
  });
}

/** A component of its own, so that a still glyph starts no clock. */
export function MovingGlyphNodes({ nodes, motion }: { nodes: readonly GlyphNode[]; motion: GlyphMotion }) {
  const clock = useMotionClock();
  const movement = useMemo(() => ({ motion, clock }), [motion, clock]);
  return <GlyphNodes nodes={nodes} movement={movement} />;
}

function renderNode(node: GlyphNode, canvas: Canvas, movement: Movement | undefined): ReactNode {
  // Groups leave before the paint is chosen, as they have no colour. Their children get the same
  // movement, so a tagged part can move inside a group that moves too.
  if (node.kind === "group") {
    return (
      <G transform={node.transform}>
        <GlyphNodes nodes={node.children} movement={movement} />
      </G>
    );
  }
  const paint = paintOf(node.color ?? "gradient", canvas);
  switch (node.kind) {
    case "neon":
      return <NeonPath d={node.d} w={node.w} dashed={node.dashed} plain={node.plain} color={paint} />;
    case "fill":
      return <NeonFill d={node.d} opacity={node.opacity} color={paint} />;
    case "solid":
      return <NeonSolid d={node.d} color={paint} />;
    case "stroke":
      return <Path {...ROUND_LINE} d={node.d} stroke={paint} strokeWidth={node.w} />;
    case "halo":
      return (
        <Path
          {...ROUND_LINE}
          d={node.d}
          fill={paint}
          stroke={paint}
          strokeWidth={node.w}
          opacity={node.opacity}
        />
      );
    case "rect": {
      const { x, y, width, height, rx, opacity } = node;
      return <Rect x={x} y={y} width={width} height={height} rx={rx} fillOpacity={opacity} fill={paint} />;
    }
    case "circle":
      return <Circle cx={node.cx} cy={node.cy} r={node.r} fill={paint} />;
    default:
      // `satisfies never` stops compilation when a kind has no case above; the throw covers data
      // that the types did not check.
      throw new Error(`Неизвестный примитив рисунка: ${JSON.stringify(node satisfies never)}`);
  }
}

function paintOf(color: GlyphColor, canvas: Canvas): string {
  // A name is a key of the canvas, so "dim" reads `canvas.dim`, while a fixed colour is the same
  // on every canvas.
  return typeof color === "string" ? canvas[color] : color.fixed;
}
