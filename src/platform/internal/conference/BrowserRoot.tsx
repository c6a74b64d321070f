/*
 * Draws a call from the state of a session that the component creates and subscribes to. Each new
 * state has its tracks turned into stream addresses and sorted into voices and pictures. The
 * parent steers the session through the ref, and unmounting leaves it.
 */
import { type RefAttributes, useEffect, useImperativeHandle, useState, useSyncExternalStore } from "react";
import type { StyleProp, ViewStyle } from "react-native";
import { StyleSheet, View } from "react-native-web";
import { useSafeAreaInsets } from "../SafeArea";
import { StreamAudio, StreamVideo } from "./StreamViews";
import { createSession } from "./session";
import type { ConferenceRootHandle } from "./state";

export type ConferenceRootProps = { style?: StyleProp<ViewStyle> } & RefAttributes<ConferenceRootHandle>;

/** The own preview stays clear of the call's header. */
const PREVIEW_TOP = 72;
const PREVIEW_RIGHT = 12;

/** Plays every remote voice, and draws the remote picture with the own one in its corner. */
export function BrowserRoot({ ref, style }: ConferenceRootProps) {
  const [session] = useState(createSession);
  const state = useSyncExternalStore(session.subscribe, session.getState);
  const insets = useSafeAreaInsets();
  useImperativeHandle(ref, () => ({ store: session, setProps: session.open }), [session]);
  // The effect does nothing on mounting: `leave` is returned as its cleanup.
  useEffect(() => session.leave, [session]);

  // A track without an address yet is left out, and a state without tracks gives an empty list.
  const tracks = (state["features/base/tracks"] ?? []).flatMap((track) => {
    const url = track.jitsiTrack.getStreamURL();
    return url ? [{ ...track, url }] : [];
  });
  // The own voice is left out, or users would hear themselves. A muted remote voice keeps its
  // element, unlike a muted picture.
  const voices = tracks.filter((track) => track.mediaType === "audio" && !track.local);
  const pictures = tracks.filter((track) => track.mediaType === "video" && !track.muted);
  // Only the first remote picture is drawn, and the own one appears only beside it.
  const remote = pictures.find((track) => !track.local);
  const own = pictures.find((track) => track.local);
  // Stays undefined while no device is selected; `StreamAudio` then leaves the output as it is.
  const outputId = state["features/mobile/audio-mode"]?.devices.find((device) => device.selected)?.uid;

  return (
    <View style={style}>
      {remote && (
        <StreamVideo testID="remote-video" streamURL={remote.url} objectFit="cover" style={styles.remote} />
      )}
      {remote && own && (
        <StreamVideo
          testID="own-video"
          streamURL={own.url}
          mirror={own.mirror}
          objectFit="cover"
          style={[styles.own, { top: insets.top + PREVIEW_TOP, right: insets.right + PREVIEW_RIGHT }]}
        />
      )}
      {voices.map(({ url }) => (
        <StreamAudio key={url} streamURL={url} outputId={outputId} />
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  remote: { position: "absolute", top: 0, right: 0, bottom: 0, left: 0 },
  own: { position: "absolute", width: 104, height: 148, borderRadius: 14, backgroundColor: "#000000" },
});
