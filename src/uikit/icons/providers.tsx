/*
 * Draws the marks of sign-in providers in fixed colours, so callers choose the size and nothing
 * else. A common frame sets the 24-unit grid, hides the mark from screen readers and turns filling
 * off. Every shape therefore needs a fill or stroke of its own or from a group around it, or it
 * stays invisible.
 */
import type { ReactNode } from "react";
import { Circle, G, Path, Rect, Svg } from "../../platform/svg";

interface MarkProps {
  size: number;
}

function Mark({ size, children }: MarkProps & { children: ReactNode }) {
  return (
    <Svg aria-hidden width={size} height={size} viewBox="0 0 24 24" fill="none">
      {children}
    </Svg>
  );
}

/** White, for the black button that this provider asks for. */
export function IconApple({ size }: MarkProps) {
  // The fill is set once on the group, and both paths inherit it.
  return (
    <Mark size={size}>
      <G fill="#FFFFFF">
        <Path d="M12.2 7.5c1 0 2-.9 3.7-.9 1.5 0 2.8.7 3.7 2-1.4.9-2.2 2.1-2.2 3.7 0 1.8 1 3.2 2.6 3.9-.8 2.3-2.5 5.3-4.4 5.3-1.3 0-1.8-.8-3.3-.8s-2.1.8-3.3.8c-2.3 0-5-4.5-5-8.9 0-3.7 2.3-6 4.7-6 1.5 0 2.6.9 3.5.9z" />
        <Path d="M12 6.3c0-2.3 1.8-4.2 4-4.4.1 2.3-1.7 4.4-4 4.4z" />
      </G>
    </Mark>
  );
}

export function IconGoogle({ size }: MarkProps) {
  // Four thick arcs of radius 8 form the letter. Each starts slightly before the end of the one
  // painted earlier, which leaves no gap at the seams. The last one turns inwards at the right to
  // draw the bar.
  return (
    <Mark size={size}>
      <G strokeWidth={3.8}>
        <Path stroke="#EA4335" d="M17.5 6.2A8 8 0 0 0 4.85 8.4" />
        <Path stroke="#FBBC05" d="M4.9 8.3a8 8 0 0 0 0 7.4" />
        <Path stroke="#34A853" d="M4.85 15.6a8 8 0 0 0 12.4 2.45" />
        <Path stroke="#4285F4" d="M17.2 18.1A8 8 0 0 0 20 12.1H12" />
      </G>
    </Mark>
  );
}

export function IconVk({ size }: MarkProps) {
  return (
    <Mark size={size}>
      <Rect width={24} height={24} rx={7} fill="#0077FF" />
      <Path
        fill="#FFFFFF"
        d="M4.2 7.4h2.7c.1 3.6 1.4 5.8 3.6 6.6V7.4h2.6v3.7c1.6-.3 3-1.8 3.6-3.7h2.6c-.4 2.1-1.7 3.8-3.4 4.8 1.9.9 3.3 2.6 4 5h-2.9c-.6-1.9-2-3.3-3.9-3.6v3.6h-.4c-5.3 0-8.3-3.6-8.5-9.8z"
      />
    </Mark>
  );
}

export function IconYandex({ size }: MarkProps) {
  // The even-odd rule makes the inner outline a hole in the letter, whichever way the two outlines
  // run.
  return (
    <Mark size={size}>
      <Circle cx={12} cy={12} r={12} fill="#FC3F1D" />
      <Path
        fill="#FFFFFF"
        fillRule="evenodd"
        d="M16 5v14h-2.4v-5.6h-1L9.2 19H6.5l3.8-6.1C8.7 12.2 7.7 11 7.7 9.1 7.7 6.6 9.5 5 12.4 5zM13.6 6.9h-1.1c-1.4 0-2.3.8-2.3 2.3s.9 2.3 2.3 2.3h1.1z"
      />
    </Mark>
  );
}
