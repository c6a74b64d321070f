import { type Ref, useEffectEvent, useImperativeHandle, useLayoutEffect, useRef, useState } from "react";
import { type StyleProp, StyleSheet, View, type ViewStyle } from "../../foundation/trackedToolkit";
import {
  type ConferenceConfig,
  type ConferenceProps,
  ConferenceRoot,
  type ConferenceRootHandle,
  conferenceActions,
} from "../../platform/conference";
import { dispatchSafely, type GetStore } from "./kitStore";
import { syncTrackStreamingStatus } from "./streamingStatus";

/** Each action does nothing while the kit has no store. */
export interface JitsiConferenceHandle {
  /** Leaves the room. */
  close(): void;
  setAudioMuted(muted: boolean): void;
  setVideoMuted(muted: boolean): void;
  getStore: GetStore;
}

interface JitsiConferenceProps extends Pick<ConferenceProps, "flags" | "eventListeners"> {
  serverURL: string;
  /** A name, or a full address. */
  room: string;
  token: string;
  config: ConferenceConfig;
  style?: StyleProp<ViewStyle>;
  ref?: Ref<JitsiConferenceHandle>;
}

function handleOn(getStore: GetStore): JitsiConferenceHandle {
  return {
    close: () => dispatchSafely(getStore, conferenceActions.navigateToNoRoom()),
    setAudioMuted: (muted) => dispatchSafely(getStore, conferenceActions.setAudioMuted(muted)),
    setVideoMuted: (muted) => dispatchSafely(getStore, conferenceActions.setVideoMuted(muted)),
    getStore,
  };
}

/** Joins the room that it is mounted with, and ignores later changes: another call mounts another view. */
export function JitsiConference({ ref, style, ...props }: JitsiConferenceProps) {
  const root = useRef<ConferenceRootHandle>(null);
  const [handle] = useState(() => handleOn(() => root.current?.store));
  useImperativeHandle(ref, () => handle, [handle]);

  const open = useEffectEvent(() => {
    const { serverURL, room, token, config, flags, eventListeners } = props;
    const place = room.includes("://") ? { url: room } : { room, serverURL };
    root.current?.setProps({
      flags,
      eventListeners: { ...eventListeners },
      location: { config, jwt: token, ...place },
    });
  });

  // A layout effect is undone while the root view, and so the store, is still there.
  useLayoutEffect(() => {
    open();
    const stopSync = syncTrackStreamingStatus(handle.getStore);
    return () => {
      handle.close();
      stopSync();
    };
  }, [handle]);

  return (
    <View style={style}>
      <ConferenceRoot ref={root} style={StyleSheet.absoluteFill} />
    </View>
  );
}
