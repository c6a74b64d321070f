/*
 * Sends the call's media commands to the kit: store actions go through `dispatchSafely`, and audio
 * outputs through the native `AudioMode`. Without a store or an audio module, they do nothing.
 */
import { AudioMode, conferenceActions } from "../../platform/conference";
import { dispatchSafely, type GetStore } from "./kitStore";
import { localCameraOf } from "./snapshot";

export function setCallAudioOnly(getStore: GetStore, on: boolean): void {
  dispatchSafely(getStore, conferenceActions.setAudioOnly(on));
}

export function endConferenceForAll(getStore: GetStore): void {
  dispatchSafely(getStore, conferenceActions.endConference());
}

/** The front camera is shown mirrored, and the back one is not. */
export function flipCamera(getStore: GetStore): void {
  const jitsiTrack = localCameraOf(getStore()?.getState())?.jitsiTrack;
  // Read before the toggle, since the mirror is worked out from the side that is being left:
  // "user" gives false, any other known side gives true.
  const facedBefore = jitsiTrack?.getCameraFacingMode?.();
  dispatchSafely(getStore, conferenceActions.toggleCameraFacingMode());
  if (!jitsiTrack || !facedBefore) return;
  dispatchSafely(getStore, conferenceActions.trackUpdated({ jitsiTrack, mirror: facedBefore !== "user" }));
}

/** The new list arrives in the snapshot. */
export function refreshAudioDevices(): void {
  AudioMode.get()?.updateDeviceList?.();
}

export function setAudioRoute(id: string): void {
  AudioMode.get()?.setAudioDevice?.(id);
}
