/*
 * Builds a planet for each of the first five stages and a sun for the sixth. A planet is a glowing
 * disc with markings tagged apart from it, so that the surface can move while the disc stays.
 */
import { type Point, radians } from "../matrix";
import type { Stage } from "../streakView";
import { type GlyphNode, glowing, neon, tagged } from "./nodes";
import { circle, ellipse, polyline } from "./shapes";

const RAY_COUNT = 12;

/** Another planet at every stage, and the sun at the last. */
export function orbitNodes(stage: Stage): GlyphNode[] {
  switch (stage) {
    case 1:
      return planet(27, neon("M25 40H75M23 50H77M26 61H74", 1.4), neon(ellipse(60, 57, 6, 3.5), 1.6));
    case 2:
      return planet(
        18,
        neon(ellipse(44, 54, 4, 2.5) + ellipse(56, 44, 2.5, 1.6), 1.3),
        neon("M44 34q6-2 12 0", 1.6),
      );
    case 3:
      return planet(
        23,
        neon("M33 39q8-10 17-4q4 6-3 9q-7 3-4 10q-9 2-10-15ZM56 54q10-4 13 3q1 9-7 10q-7-3-6-13Z", 1.4),
      );
    case 4:
      return planet(22, neon("M30 43q15-9 32-2q7 3 10 0M30 56q13 6 26-1q8-4 14 1", 1.4));
    case 5:
      return planet(14, neon(circle(45, 46, 2.6) + circle(55, 55, 2) + circle(53, 43, 1.5), 1.2));
    case 6:
      // Only the rays are tagged to spin; the disc is left out.
      return [...glowing(circle(50, 50, 22), 0.3), ...tagged("spin", neon(sunRays(), 2))];
  }
}

function planet(radius: number, ...marks: GlyphNode[]): GlyphNode[] {
  return [...glowing(circle(50, 50, radius)), ...tagged("surface", ...marks)];
}

function sunRays(): string {
  return Array.from({ length: RAY_COUNT }, (_, index) => {
    const angle = radians((index * 360) / RAY_COUNT);
    // Measures from the centre of the square, which is also the centre of the disc.
    const out = (radius: number): Point => [50 + radius * Math.cos(angle), 50 + radius * Math.sin(angle)];
    // Rays stand 30 degrees apart and start at 28, leaving a gap of 6 around the disc of radius
    // 22. Even ones reach 40 and odd ones 36.
    return polyline(out(28), out(index % 2 === 0 ? 40 : 36));
  }).join("");
}
