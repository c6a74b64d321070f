// This folder is where the app meets the conference kit. Every call view reads the kit's state
// through the snapshot below, which stays the same object for as long as nothing in it changes.
import type { ConferenceState, MediaState } from "../../platform/conference";

export type CallControlState = "on" | "off" | "pending" | "unavailable";
export type CallStatus = "connecting" | "waiting" | "talking";
export type LinkStageState = "ok" | "pending" | "fail";

/**
 * The type of known routes is derived from this list, so a route added here is both typed and let
 * through by `selectAudioDevices`.
 */
const AUDIO_ROUTES = ["SPEAKER", "EARPIECE", "HEADPHONES", "BLUETOOTH", "CAR"] as const;
export type KnownAudioRoute = (typeof AUDIO_ROUTES)[number];
export type AudioRoute = KnownAudioRoute | "UNKNOWN";

export interface CallAudioDevice {
  route: KnownAudioRoute;
  /** What `setAudioRoute` takes. */
  id: string;
  name?: string;
  selected: boolean;
}

export interface CallLinkState {
  server: LinkStageState;
  room: LinkStageState;
  /** A path for sound and picture. */
  ice: LinkStageState;
  peer: LinkStageState;
}

export interface CallSnapshot {
  mic: CallControlState;
  camera: CallControlState;
  flipEnabled: boolean;
  audioRoute: AudioRoute;
  audioDevices: readonly CallAudioDevice[];
  status: CallStatus;
  hasRemote: boolean;
  link: CallLinkState;
  remoteVideo: boolean;
  audioOnly: boolean;
}

/** The kit's mark for a device that is being opened in order to unmute. */
export const GUM_PENDING_UNMUTE = 1;

/**
 * What views see while there is no store. An empty kit state yields equal values, so the cache
 * keeps handing out this object.
 */
export const EMPTY_SNAPSHOT: CallSnapshot = {
  mic: "unavailable",
  camera: "unavailable",
  flipEnabled: false,
  audioRoute: "UNKNOWN",
  audioDevices: [],
  status: "connecting",
  hasRemote: false,
  link: { server: "pending", room: "pending", ice: "pending", peer: "pending" },
  remoteVideo: false,
  audioOnly: false,
};

/**
 * Works for both devices: `muted` is a boolean for the microphone and a number for the camera,
 * where 0 means not muted.
 */
function controlState(media: (MediaState & { muted: boolean | number }) | undefined): CallControlState {
  // Comes first, because a device that is being opened may not be marked available yet and would
  // read as "unavailable".
  if (media?.gumPending === GUM_PENDING_UNMUTE) return "pending";
  // A block on unmuting counts only while muted. A microphone that is already on stays "on" and
  // can still be switched off.
  if (!media?.available || (media.unmuteBlocked && media.muted)) return "unavailable";
  return media.muted ? "off" : "on";
}

export const tracksOf = (state: ConferenceState | undefined) => state?.["features/base/tracks"] ?? [];
export const localCameraOf = (state: ConferenceState | undefined) =>
  tracksOf(state).find((track) => track.local && track.mediaType === "video");

/**
 * The room counts as joined only once the kit has set a timestamp.
 */
const hasJoined = (state: ConferenceState) => Boolean(state["features/base/conference"]?.conferenceTimestamp);

export const selectMic = (state: ConferenceState) => controlState(state["features/base/media"]?.audio);
export const selectCamera = (state: ConferenceState) => controlState(state["features/base/media"]?.video);
export const selectAudioOnly = (state: ConferenceState) =>
  state["features/base/audio-only"]?.enabled ?? false;
/**
 * The strict comparison with 0 keeps flipping disabled while the media state is missing, where a
 * plain negation would enable it.
 */
export const selectFlipEnabled = (state: ConferenceState) =>
  !selectAudioOnly(state) && state["features/base/media"]?.video.muted === 0;
export const selectHasRemote = (state: ConferenceState) =>
  Boolean(state["features/base/participants"]?.remote.size);
/**
 * Any remote track counts here, even a muted one or audio, unlike in `selectRemoteVideo`.
 */
export const selectHasRemoteRtp = (state: ConferenceState) => tracksOf(state).some((track) => !track.local);
export const selectRemoteVideo = (state: ConferenceState) =>
  tracksOf(state).some((track) => !track.local && track.mediaType === "video" && !track.muted);

export function selectAudioDevices(state: ConferenceState): CallAudioDevice[] {
  return (state["features/mobile/audio-mode"]?.devices ?? []).flatMap(({ type, uid, name, selected }) => {
    // Looking the type up in the list narrows a plain string to a known route; a type that isn't
    // found drops the device.
    const route = AUDIO_ROUTES.find((known) => known === type);
    return route ? [{ route, id: uid || route, name, selected }] : [];
  });
}

/**
 * "UNKNOWN" covers both no selected device and a selected one whose type isn't in the list.
 */
export function selectAudioRoute(state: ConferenceState): AudioRoute {
  return selectAudioDevices(state).find((device) => device.selected)?.route ?? "UNKNOWN";
}

export function selectStatus(state: ConferenceState): CallStatus {
  // Joining is checked first, so participants listed before that still read as "connecting".
  if (!hasJoined(state)) return "connecting";
  return selectHasRemote(state) ? "talking" : "waiting";
}

/**
 * Success outranks failure. A stage in which an error must win has to put that into `isOk`, as the
 * server stage does.
 */
function stage(isOk: unknown, hasFailed?: unknown): LinkStageState {
  if (isOk) return "ok";
  return hasFailed ? "fail" : "pending";
}

/**
 * The stages weigh errors differently. A connection error fails the server even after it was
 * established, while a joined room stays "ok" despite an error. The peer has no failure sign, so
 * it is only ever "ok" or "pending". For `ice`, a remote track, an open data channel or an
 * established path is enough, and only a channel that is explicitly false, not one still
 * undefined, counts as failed.
 */
export function selectLink(state: ConferenceState): CallLinkState {
  const connection = state["features/base/connection"];
  const conference = state["features/base/conference"];
  const path = state["features/testing"]?.connectionState;
  const hasPath = path === "conference.connectionEstablished" || path === "conference.connectionRestored";
  return {
    server: stage(connection?.timeEstablished && !connection.error, connection?.error),
    room: stage(hasJoined(state), conference?.error),
    ice: stage(
      selectHasRemoteRtp(state) || conference?.dataChannelOpen || hasPath,
      conference?.dataChannelOpen === false || path === "conference.connectionInterrupted",
    ),
    peer: stage(selectHasRemote(state)),
  };
}

/**
 * Keep the fields in the order of `EMPTY_SNAPSHOT`, because snapshots are compared as text.
 */
export function selectSnapshot(state: ConferenceState): CallSnapshot {
  return {
    mic: selectMic(state),
    camera: selectCamera(state),
    flipEnabled: selectFlipEnabled(state),
    audioRoute: selectAudioRoute(state),
    audioDevices: selectAudioDevices(state),
    status: selectStatus(state),
    hasRemote: selectHasRemote(state),
    link: selectLink(state),
    remoteVideo: selectRemoteVideo(state),
    audioOnly: selectAudioOnly(state),
  };
}

/** A snapshot is a few plain values in a fixed order, so its text compares every field, future ones too. */
export function snapshotsEqual(a: CallSnapshot, b: CallSnapshot): boolean {
  // JSON leaves out undefined fields, so a device with an undefined `name` equals one without the
  // field.
  return JSON.stringify(a) === JSON.stringify(b);
}

/** The snapshot is derived anew each time: the kit changes parts of its state in place. */
export function createSnapshotCache(): (state: ConferenceState | undefined) => CallSnapshot {
  // Each cache holds its own snapshot, so identity is only meaningful between results of the same
  // cache.
  let held = EMPTY_SNAPSHOT;
  return (state) => {
    const next = state ? selectSnapshot(state) : EMPTY_SNAPSHOT;
    // Replaced only on a real difference, so a view that compares by identity can skip the kit's
    // unrelated changes.
    if (!snapshotsEqual(held, next)) held = next;
    return held;
  };
}
