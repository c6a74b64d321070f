import type { ConferenceTrack, FacingMode, StreamingStatusListener, TrackUpdate } from "./state";

const streams = new Map<string, MediaStream>();

export const streamAt = (url: string): MediaStream | undefined => streams.get(url);

/** A track of the browser as the app sees it. */
export class KitTrack implements ConferenceTrack {
  facingMode: FacingMode = "user";
  /** What the app has noted about the track; the store shows it in the track's entry. */
  notes: Omit<TrackUpdate, "jitsiTrack"> = {};
  private url: string | null = null;
  private readonly listeners = new Set<StreamingStatusListener>();

  constructor(public media: MediaStreamTrack) {
    this.replace(media);
  }

  /** The stream gets a new address, so that whoever shows it starts afresh. */
  replace(media: MediaStreamTrack): void {
    this.stop();
    const stream = new MediaStream([media]);
    this.media = media;
    this.url = `stream:${stream.id}`;
    streams.set(this.url, stream);
    media.onmute = media.onunmute = () => {
      for (const listener of [...this.listeners]) listener(this, this.getStreamingStatus());
    };
  }

  stop(): void {
    if (this.url === null) return;
    this.media.stop();
    streams.delete(this.url);
    this.url = null;
  }

  getStreamURL = () => this.url;
  getCameraFacingMode = () => this.facingMode;
  getStreamingStatus = () => (this.media.muted ? "inactive" : "active");
  on = (_event: string, listener: StreamingStatusListener) => void this.listeners.add(listener);
  off = (_event: string, listener: StreamingStatusListener) => void this.listeners.delete(listener);
}
