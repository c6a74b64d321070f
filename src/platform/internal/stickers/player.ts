import lottie from "lottie-web/build/player/lottie_light";
import { setTimer } from "../../clock";
import { playableCopy } from "./playableCopy";

export interface Player {
  setInSight(isInSight: boolean): void;
  destroy(): void;
}

interface PlayerOptions {
  animation: object;
  autoPlay: boolean;
  loop: boolean;
  onFailure(error: unknown): void;
}

/** The light build of the library is the one that does not run a file's expressions as code. */
export function createPlayer(
  container: Element,
  { animation, autoPlay, loop, onFailure }: PlayerOptions,
): Player {
  const item = lottie.loadAnimation({
    container,
    animationData: playableCopy(animation),
    loop,
    autoplay: false,
  });
  // Only the file's own frames are drawn, not one for each refresh of the screen.
  item.setSubframe(false);

  // A failure while the drawing is built is reported before anybody can listen. It shows in that "DOMLoaded",
  // whose timer is set already, does not come.
  const cancelFailure = setTimer(() => onFailure(new Error("The drawing was not built.")), 0);
  item.addEventListener("DOMLoaded", cancelFailure);
  item.addEventListener("error", onFailure);

  let hasFramesLeft = autoPlay;
  item.addEventListener("complete", () => {
    hasFramesLeft = false;
  });

  return {
    setInSight: (isInSight) => (isInSight && hasFramesLeft ? item.play() : item.pause()),
    destroy() {
      cancelFailure();
      item.destroy();
    },
  };
}
