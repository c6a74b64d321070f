/*
 * Runs one stay in a room at a time and shows it as a store. Actions go to the devices or the
 * room; a change in either comes back to `publish`, which hands the current tracks to the links,
 * builds a new state from both and wakes the listeners. While nothing runs, actions are ignored
 * and the last state stays readable.
 */
import { createListeners } from "../listeners";
import { audioOutputs, refreshDevices, useDevices } from "./audioOutputs";
import { LocalMedia } from "./localMedia";
import { Room } from "./room";
import { roomAddress } from "./roomSocket";
import type {
  ConferenceAction,
  ConferenceProps,
  ConferenceState,
  ConferenceStore,
  MediaKind,
  TrackEntry,
} from "./state";
import { KitTrack } from "./tracks";

interface Running {
  media: LocalMedia;
  room: Room;
  stopWatchingDevices(): void;
}

export interface Session extends ConferenceStore {
  open(props: ConferenceProps): void;
  /** Afterwards no device is open and no connection is left. */
  leave(): void;
}

/** One stay in one room. The devices and the connections hold the truth; the state is a picture of them. */
export function createSession(): Session {
  const listeners = createListeners<void>();
  let state: ConferenceState = {};
  let running: Running | undefined;

  function publish(of = running): void {
    if (!of) return;
    const { media, room } = of;
    const { microphone, camera, audioMuted } = media;
    // Done on every publish, so a link made since the last one gets its tracks. Links that already
    // have the same media and flag return early.
    room.send({ audio: microphone.track?.media, video: camera.track?.media, audioMuted });
    state = {
      ...room.describe(),
      "features/base/media": media.describe(),
      "features/base/audio-only": { enabled: media.isAudioOnly },
      "features/base/tracks": tracksOf(of),
      "features/mobile/audio-mode": { devices: audioOutputs() },
    };
    listeners.emit();
  }

  function leave(): void {
    const left = running;
    // Cleared before the teardown, so a change reported during it publishes nothing. The last
    // picture is published at the end, from `left`.
    running = undefined;
    left?.stopWatchingDevices();
    left?.room.leave();
    left?.media.stop();
    publish(left);
  }

  function open({ location, eventListeners }: ConferenceProps): void {
    leave();
    const onChange = () => publish();
    const onOver = () => {
      // The stay is over and its last state published before the app hears of it.
      leave();
      eventListeners.onReadyToClose?.();
    };
    const media = new LocalMedia(location.config, onChange);
    const room = new Room(roomAddress(location), { onChange, onOver });
    // Until this assignment is done, `onChange` finds nothing running and does nothing. The
    // publish below makes up for changes reported while the parts were being built.
    running = { media, room, stopWatchingDevices: watchDevices(media, onChange) };
    publish();
  }

  function dispatch(action: ConferenceAction): void {
    if (!running) return;
    // `leave` publishes by itself, and the publish after it then finds nothing running.
    if (action.type === "NAVIGATE_TO_NO_ROOM") leave();
    else perform(action, running);
    publish();
  }

  return {
    open,
    leave,
    dispatch,
    getState: () => state,
    subscribe: (listener) => listeners.add(listener).remove,
  };
}

function perform(action: ConferenceAction, { media, room }: Running): void {
  // Only asks the server. The stay ends when the ended frame comes back.
  if (action.type === "END_CONFERENCE") room.endForAll();
  if (action.type === "SET_AUDIO_MUTED") media.setAudioMuted(action.muted);
  if (action.type === "SET_VIDEO_MUTED") media.setVideoMuted(action.muted);
  if (action.type === "SET_AUDIO_ONLY") media.setAudioOnly(action.on);
  if (action.type === "TOGGLE_CAMERA_FACING_MODE") media.camera.flip();
  if (action.type === "TRACK_UPDATED") {
    const { jitsiTrack, ...notes } = action.track;
    // Merged, so earlier notes stay: a mirror noted first survives a later update that holds only
    // a streamingStatus.
    if (jitsiTrack instanceof KitTrack) jitsiTrack.notes = { ...jitsiTrack.notes, ...notes };
  }
}

/** A remote track is listed only while its connection is up, so a listed one can really be heard or seen. */
function tracksOf({ media, room }: Running): TrackEntry[] {
  const entry = (
    participantId: string,
    mediaType: MediaKind,
    track: KitTrack | undefined,
    muted: boolean,
  ) => {
    const local = participantId === room.ownId;
    const mirror = local && mediaType === "video";
    // The notes come last, so a mirror the app has noted wins over the one worked out here.
    // Without a track the list is empty and the spread below adds nothing.
    return track
      ? [{ jitsiTrack: track, participantId, local, mediaType, muted, mirror, ...track.notes }]
      : [];
  };
  const remote = [...room.links].filter(([, link]) => link.isUp);
  return [
    ...entry(room.ownId, "audio", media.microphone.track, media.audioMuted),
    ...entry(room.ownId, "video", media.camera.track, false),
    ...remote.flatMap(([id, { tracks, muted }]) => [
      ...entry(id, "audio", tracks.audio, muted.audio),
      ...entry(id, "video", tracks.video, muted.video),
    ]),
  ];
}

function watchDevices({ microphone, camera }: LocalMedia, onChange: () => void): () => void {
  const unsubscribe = useDevices.subscribe(({ devices }, before) => {
    // The captures look again only when the list itself is replaced, while any change of that
    // store publishes.
    if (devices && devices !== before.devices)
      for (const capture of [microphone, camera]) capture.reconsider(devices);
    onChange();
  });
  navigator.mediaDevices?.addEventListener("devicechange", refreshDevices);
  refreshDevices();
  return () => {
    unsubscribe();
    navigator.mediaDevices?.removeEventListener("devicechange", refreshDevices);
  };
}
