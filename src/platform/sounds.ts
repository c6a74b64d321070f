import reactionUrl from "../assets/sounds/reaction.wav?url";
import ringbackUrl from "../assets/sounds/ringback.wav?url";
import { callRecords, type SoundName } from "./internal/callRecords";
import { record } from "./internal/records";
import { isNode } from "./internal/runtime";
import { PlatformError } from "./nativeModule";

export interface Sound {
  /** `ended` is not called for a sound that was stopped. */
  play(ended?: (ok: boolean) => void): void;
  stop(done?: () => void): void;
  /** -1 repeats the sound without end; any other number plays it once. */
  setNumberOfLoops(count: number): void;
}

const FILES: Record<SoundName, string> = { ringback: ringbackUrl, reaction: reactionUrl };

/** `done` is always called later, never from inside this call. Node only notes what would be heard. */
export function loadSound(name: SoundName, done: (error?: Error) => void): Sound {
  const voice = { name };
  const audio = isNode ? undefined : new Audio(FILES[name]);
  audio?.addEventListener("canplaythrough", () => done(), { once: true });
  audio?.addEventListener("error", () => done(new PlatformError("BAD_SOUND", audio.error?.message)));
  if (!audio) queueMicrotask(done);

  return {
    play(ended) {
      record(callRecords.played, [name]);
      callRecords.sounding.add(voice);
      if (!audio) return;
      const finish = (ok: boolean) => {
        callRecords.sounding.delete(voice);
        ended?.(ok);
      };
      audio.onended = () => finish(true);
      // A play that a stop has overtaken is no failure.
      audio.play().catch((error: DOMException) => error.name === "AbortError" || finish(false));
    },
    stop(stopped) {
      callRecords.sounding.delete(voice);
      audio?.pause();
      if (audio) audio.currentTime = 0;
      stopped?.();
    },
    setNumberOfLoops(count) {
      if (audio) audio.loop = count < 0;
    },
  };
}

/** A phone would play through the call's output. A browser mixes all sounds of a page anyway. */
export function setSoundCategory(_category: "Voice", _mixWithOthers: boolean): void {}
