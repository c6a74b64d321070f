/*
 * Turns the wishes to mute, to show video and to use audio only into orders for two captures, one
 * per device. The captures report back after each step, and `describe` puts their condition and
 * the wishes into the shape of the conference state.
 */
import { Capture } from "./capture";
import type { ConferenceConfig, ConferenceState, MediaState } from "./state";

const CAPTURE_PENDING = 1;
const CAPTURE_IDLE = 2;
const MUTED_FOR_AUDIO_ONLY = 1;
const MUTED_BY_USER = 4;

const VOICE: MediaTrackConstraints = {
  echoCancellation: true,
  noiseSuppression: true,
  autoGainControl: true,
};

/** A muted microphone stays open, so that unmuting is instant. A muted camera is closed, so that its light goes out. */
export class LocalMedia {
  readonly microphone: Capture;
  readonly camera: Capture;
  isAudioOnly: boolean;
  private isMuted: boolean;
  /** The camera was on when audio-only mode closed it. */
  private isCameraHeld = false;

  constructor(config: ConferenceConfig, onChange: () => void) {
    this.isAudioOnly = config.startAudioOnly ?? false;
    this.isMuted = config.startWithAudioMuted ?? false;
    // A new track starts enabled, so the mute is applied to it before anyone hears of the change.
    this.microphone = new Capture("audio", VOICE, () => {
      this.applyMute();
      onChange();
    });
    this.camera = new Capture("video", { facingMode: "user", ...config.constraints?.video }, onChange);
    this.microphone.want(true);
    this.setVideoMuted(config.startWithVideoMuted ?? false);
  }

  get audioMuted(): boolean {
    // A microphone that failed to open counts as muted, even if the user never muted it.
    return this.isMuted || !this.microphone.isWanted;
  }

  setAudioMuted(muted: boolean): void {
    this.isMuted = muted;
    if (!muted) this.microphone.want(true);
    this.applyMute();
  }

  setVideoMuted(muted: boolean): void {
    // In audio-only mode a wish for video is only remembered, and the camera stays closed.
    this.isCameraHeld = !muted && this.isAudioOnly;
    this.camera.want(!muted && !this.isAudioOnly);
  }

  setAudioOnly(on: boolean): void {
    this.isAudioOnly = on;
    // With the camera on, switching the mode on passes false here, which closes the camera and
    // holds it. Switching it off finds it held, passes false again and reopens it.
    this.setVideoMuted(!this.camera.isWanted && !this.isCameraHeld);
  }

  stop(): void {
    this.microphone.stop();
    this.camera.stop();
  }

  describe(): ConferenceState["features/base/media"] {
    // The reasons are bits that add up: muted by the user in audio-only mode gives 4 | 1 = 5, a
    // held camera only 1.
    const byUser = this.camera.isWanted || this.isCameraHeld ? 0 : MUTED_BY_USER;
    return {
      audio: { ...stateOf(this.microphone), muted: this.audioMuted },
      video: { ...stateOf(this.camera), muted: byUser | (this.isAudioOnly ? MUTED_FOR_AUDIO_ONLY : 0) },
    };
  }

  private applyMute(): void {
    if (this.microphone.track) this.microphone.track.media.enabled = !this.isMuted;
  }
}

function stateOf({ isAvailable, isOpening }: Capture): MediaState {
  return {
    available: isAvailable,
    unmuteBlocked: false,
    gumPending: isOpening ? CAPTURE_PENDING : CAPTURE_IDLE,
  };
}
