import { Animated } from "react-native";
import { onTestFinished, vi } from "vitest";

type OnEnd = (result: { finished: boolean }) => void;

/**
 * Under test the toolkit ends every animation at once. After this call a timing takes its duration,
 * by the timers, and can be cut short. It has no frames in between: the value jumps at the end.
 */
export function timeAnimations(): void {
  const timing = vi.spyOn(Animated, "timing").mockImplementation((value, { toValue, duration = 0 }) => {
    let stop = () => {};
    const run = {
      start(_from: number, onUpdate: (to: unknown) => void, onEnd: OnEnd) {
        const finish = () => {
          onUpdate(toValue);
          onEnd({ finished: true });
        };
        if (duration === 0) return finish();
        const timer = setTimeout(finish, duration);
        stop = () => {
          clearTimeout(timer);
          onEnd({ finished: false });
        };
      },
      stop: () => stop(),
    };
    const driven = value as unknown as { animate(animation: typeof run, onEnd?: OnEnd): void };
    return { start: (onEnd?: OnEnd) => driven.animate(run, onEnd), stop: run.stop, reset: run.stop } as never;
  });
  onTestFinished(() => timing.mockRestore());
}
