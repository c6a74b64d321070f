/** The same object for the whole life of a track, also when its camera is flipped. */
export interface ConferenceTrack {
  /** What `RTCView` takes. */
  getStreamURL(): string | null;
  getCameraFacingMode?(): FacingMode;
  getStreamingStatus?(): string | undefined;
  on(event: "streamingStatusChanged", listener: StreamingStatusListener): void;
  off(event: "streamingStatusChanged", listener: StreamingStatusListener): void;
}

export type FacingMode = "user" | "environment";
export type MediaKind = "audio" | "video";
export type StreamingStatusListener = (track: ConferenceTrack, status: string) => void;

export interface MediaState {
  available: boolean;
  unmuteBlocked: boolean;
  /** 1 while a capture runs that is to unmute, else 2. */
  gumPending: number;
}

export interface TrackEntry {
  jitsiTrack: ConferenceTrack;
  local: boolean;
  mediaType: MediaKind;
  muted: boolean;
  participantId: string;
  streamingStatus?: string;
  mirror?: boolean;
}

export interface AudioOutput {
  type: string;
  uid?: string;
  name?: string;
  selected: boolean;
}

/** Both totals grow for as long as a connection lives. The duration is in seconds. */
export interface StatsEntry {
  type?: string;
  kind?: string;
  totalAudioEnergy?: number;
  totalSamplesDuration?: number;
}

export interface StatsSource {
  getStats(): Promise<Iterable<[string, StatsEntry]> & { values(): Iterable<StatsEntry> }>;
}

/** Any slice may be absent for a while. */
export interface ConferenceState {
  /** The camera's `muted` holds a bit for each reason, and is 0 when there is none. */
  "features/base/media"?: { audio: MediaState & { muted: boolean }; video: MediaState & { muted: number } };
  "features/base/connection"?: { timeEstablished?: number; error?: unknown };
  "features/base/conference"?: {
    /** When the room was joined; 0 before that. */
    conferenceTimestamp?: number;
    error?: unknown;
    dataChannelOpen?: boolean;
    conference?: { getActivePeerConnection(): { peerconnection: StatsSource } | null };
  };
  "features/base/audio-only"?: { enabled: boolean };
  /** `remote` is changed in place, so its identity tells nothing. A member's `name` is the user id. */
  "features/base/participants"?: {
    local?: { id: string };
    remote: Map<string, { id: string; name?: string }>;
    dominantSpeaker?: string;
  };
  "features/base/tracks"?: TrackEntry[];
  "features/mobile/audio-mode"?: { devices: AudioOutput[] };
  "features/testing"?: { connectionState?: string };
}

export interface TrackUpdate {
  jitsiTrack: ConferenceTrack;
  mirror?: boolean;
  streamingStatus?: string;
}

export type ConferenceAction =
  | { type: "NAVIGATE_TO_NO_ROOM" | "END_CONFERENCE" | "TOGGLE_CAMERA_FACING_MODE" }
  | { type: "SET_AUDIO_MUTED" | "SET_VIDEO_MUTED"; muted: boolean }
  | { type: "SET_AUDIO_ONLY"; on: boolean }
  | { type: "TRACK_UPDATED"; track: TrackUpdate };

export const conferenceActions = {
  /** Leaves the room. */
  navigateToNoRoom: (): ConferenceAction => ({ type: "NAVIGATE_TO_NO_ROOM" }),
  setAudioMuted: (muted: boolean): ConferenceAction => ({ type: "SET_AUDIO_MUTED", muted }),
  setVideoMuted: (muted: boolean): ConferenceAction => ({ type: "SET_VIDEO_MUTED", muted }),
  setAudioOnly: (on: boolean): ConferenceAction => ({ type: "SET_AUDIO_ONLY", on }),
  /** Ends the room for everybody in it. */
  endConference: (): ConferenceAction => ({ type: "END_CONFERENCE" }),
  toggleCameraFacingMode: (): ConferenceAction => ({ type: "TOGGLE_CAMERA_FACING_MODE" }),
  trackUpdated: (track: TrackUpdate): ConferenceAction => ({ type: "TRACK_UPDATED", track }),
};

export interface ConferenceStore {
  getState(): ConferenceState;
  dispatch(action: ConferenceAction): unknown;
  /** The listener runs at once, inside the change. */
  subscribe(listener: () => void): () => void;
}

/** The kit ignores whatever else a configuration holds. */
export interface ConferenceConfig {
  startWithAudioMuted?: boolean;
  startWithVideoMuted?: boolean;
  startAudioOnly?: boolean;
  constraints?: { video?: MediaTrackConstraints };
}

export interface ConferenceProps {
  flags: Record<string, boolean>;
  /** `onReadyToClose` runs when the room has ended or has refused this device. */
  eventListeners: { onReadyToClose?(): void };
  /** Either a room and its server, or the room's full address. */
  location: { config: ConferenceConfig; jwt: string; room?: string; serverURL?: string; url?: string };
}

export interface ConferenceRootHandle {
  readonly store: ConferenceStore | undefined;
  /** Opens the room. It is called once, after mounting. */
  setProps(props: ConferenceProps): void;
}
