// The conference kit: sound and picture go straight from browser to browser, one WebRTC connection to each
// other member. The room on the server only tells who is there and passes the members' signals on.
import { type ComponentType, useImperativeHandle } from "react";
import { View } from "react-native-web";
import { chooseOutput, refreshDevices } from "./internal/conference/audioOutputs";
import { BrowserRoot, type ConferenceRootProps } from "./internal/conference/BrowserRoot";
import { type RTCViewProps, StreamVideo } from "./internal/conference/StreamViews";
import { scriptedConference, scriptedStore } from "./internal/conference/scripted";
import type { ConferenceRootHandle } from "./internal/conference/state";
import { defineNativeModule } from "./internal/nativeModules";
import { isNode } from "./internal/runtime";

export {
  type ConferenceAction,
  type ConferenceConfig,
  type ConferenceProps,
  type ConferenceRootHandle,
  type ConferenceState,
  type ConferenceStore,
  type ConferenceTrack,
  conferenceActions,
  type MediaState,
  type StatsEntry,
  type TrackEntry,
} from "./internal/conference/state";

const scriptedHandle: ConferenceRootHandle = {
  get store() {
    return scriptedConference.hasStore ? scriptedStore : undefined;
  },
  setProps(props) {
    scriptedConference.props = props;
  },
};

function ScriptedRoot({ ref, style }: ConferenceRootProps) {
  useImperativeHandle(ref, () => scriptedHandle, []);
  return <View style={style} testID="conference" />;
}

function ScriptedVideo({ style, testID }: RTCViewProps) {
  return <View style={style} testID={testID} />;
}

/** Some browsers have no WebRTC, or their user has turned it off. */
export const canMakeCalls = (): boolean => isNode || "RTCPeerConnection" in window;

export const ConferenceRoot: ComponentType<ConferenceRootProps> = isNode ? ScriptedRoot : BrowserRoot;
export const RTCView: ComponentType<RTCViewProps> = isNode ? ScriptedVideo : StreamVideo;

export const AudioMode = defineNativeModule<{ updateDeviceList?(): void; setAudioDevice?(id: string): void }>(
  "AudioMode",
  isNode ? null : { updateDeviceList: refreshDevices, setAudioDevice: chooseOutput },
);
