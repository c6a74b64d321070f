import { os } from "../../platform/device";
import { loadSound, type Sound, setSoundCategory } from "../../platform/sounds";

export interface CallSound {
  sound: Sound;
  isLoaded: boolean;
}

/** A sound that plays through the call's own output, beside the voices. One that fails to load stays silent. */
export function loadCallSound(
  name: Parameters<typeof loadSound>[0],
  warning: string,
  onLoaded?: (sound: Sound) => void,
): CallSound {
  if (os === "android") setSoundCategory("Voice", true);
  const player: CallSound = {
    isLoaded: false,
    sound: loadSound(name, (error) => {
      if (error) return console.warn(warning, error);
      player.isLoaded = true;
      onLoaded?.(player.sound);
    }),
  };
  return player;
}
