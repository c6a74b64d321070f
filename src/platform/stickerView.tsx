import { type ReactNode, useEffect, useRef, useState } from "react";
import { isNode } from "./internal/runtime";
import type { Player } from "./internal/stickers/player";

export interface StickerViewProps {
  animation: object;
  size: number;
  /** False shows the first frame. */
  autoPlay: boolean;
  loop: boolean;
  /** Takes the place of an animation that cannot be drawn. */
  fallback?: ReactNode;
}

/** The player is made when the view first comes into sight, and draws no frames while it is out of it. */
export function StickerView({ animation, size, autoPlay, loop, fallback }: StickerViewProps) {
  const box = useRef<HTMLDivElement>(null);
  const [undrawable, setUndrawable] = useState<object>();
  const hasFailed = undrawable === animation;

  useEffect(() => {
    const container = box.current;
    if (isNode || hasFailed || !container) return;
    let player: Player | undefined;
    let isInSight = false;

    function onFailure(error: unknown): void {
      console.warn("[platform] a sticker could not be drawn:", error);
      setUndrawable(animation);
    }

    const followSight = async () => {
      if (isInSight && !player) {
        const { createPlayer } = await import("./internal/stickers/player");
        if (isInSight) player ??= createPlayer(container, { animation, autoPlay, loop, onFailure });
      }
      player?.setInSight(isInSight);
    };

    const observer = new IntersectionObserver((entries) => {
      isInSight = entries.at(-1)?.isIntersecting ?? false;
      followSight().catch(onFailure);
    });
    observer.observe(container);
    return () => {
      observer.disconnect();
      isInSight = false;
      player?.destroy();
      player = undefined;
    };
  }, [animation, autoPlay, loop, hasFailed]);

  if (hasFailed) return fallback;
  // The containment keeps each frame's layout and paint inside this box.
  const style = { width: size, height: size, contain: "strict", pointerEvents: "none" } as const;
  return <div ref={box} aria-hidden data-testid="sticker-view" style={style} />;
}
