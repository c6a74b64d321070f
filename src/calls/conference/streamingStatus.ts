import { type ConferenceTrack, conferenceActions } from "../../platform/conference";
import { dispatchSafely, type GetStore, subscribeToStore } from "./kitStore";
import { tracksOf } from "./snapshot";

/** A pass changes the store, which asks for another pass. A kit that never settles must not hang the app. */
const MAX_PASSES = 5;

/** Keeps the status that the kit's list holds for each remote video in step with what the track reports. */
export function syncTrackStreamingStatus(getStore: GetStore): () => void {
  const watched = new Set<ConferenceTrack>();
  let isRunning = false;
  let needsPass = false;

  function record(jitsiTrack: ConferenceTrack, streamingStatus: string): void {
    dispatchSafely(getStore, conferenceActions.trackUpdated({ jitsiTrack, streamingStatus }));
  }

  function unwatch(track: ConferenceTrack): void {
    watched.delete(track);
    track.off("streamingStatusChanged", record);
  }

  function pass(): void {
    const videos = tracksOf(getStore()?.getState()).filter(
      (entry) => !entry.local && entry.mediaType !== "audio",
    );
    for (const { jitsiTrack, streamingStatus } of videos) {
      if (!watched.has(jitsiTrack)) jitsiTrack.on("streamingStatusChanged", record);
      watched.add(jitsiTrack);
      const status = jitsiTrack.getStreamingStatus?.();
      if (status && status !== streamingStatus) record(jitsiTrack, status);
    }
    for (const track of watched) if (!videos.some((entry) => entry.jitsiTrack === track)) unwatch(track);
  }

  const unsubscribe = subscribeToStore(getStore, () => {
    needsPass = true;
    if (isRunning) return;
    isRunning = true;
    try {
      for (let passes = 0; needsPass && passes < MAX_PASSES; passes += 1) {
        needsPass = false;
        pass();
      }
    } catch (error) {
      console.warn("[call] статус видео не обновился:", error);
    }
    isRunning = false;
  });

  return () => {
    unsubscribe();
    for (const track of watched) unwatch(track);
  };
}
