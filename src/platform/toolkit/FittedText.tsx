import { type ComponentProps, type ComponentRef, useImperativeHandle, useLayoutEffect, useRef } from "react";
import { Text as WebText } from "react-native-web";

type FittedTextProps = ComponentProps<typeof WebText> & { minimumFontScale?: number | null };

/** `adjustsFontSizeToFit` for a text of one line: it shrinks until it fits, down to `minimumFontScale`. */
export function FittedText({ minimumFontScale, ref, ...props }: FittedTextProps) {
  const host = useRef<ComponentRef<typeof WebText>>(null);
  useImperativeHandle<typeof host.current, typeof host.current>(ref, () => host.current, []);

  // After every render, since new words need not change the size of their box.
  useLayoutEffect(() => {
    const line: unknown = host.current;
    if (!(line instanceof HTMLElement) || !line.parentElement) return;
    const refit = () => shrinkToFit(line, minimumFontScale ?? 0);
    const observer = new ResizeObserver(refit);
    observer.observe(line.parentElement);
    refit();
    return () => observer.disconnect();
  });

  return <WebText {...props} ref={host} />;
}

/** By `zoom`, which leaves alone the font size that React has set. */
function shrinkToFit(line: HTMLElement, minimumScale: number): void {
  line.style.zoom = "";
  if (line.scrollWidth <= line.clientWidth) return;
  // Both widths are rounded, and half a point too much would bring the ellipsis back.
  line.style.zoom = String(Math.max(minimumScale, (line.clientWidth - 1) / (line.scrollWidth + 1)));
}
