import { useEffect, useRef } from "react";
import type { StyleProp, ViewStyle } from "react-native";
import { View } from "react-native-web";
import { LiveVideo } from "../LiveVideo";
import { streamAt } from "./tracks";

export interface RTCViewProps {
  streamURL: string;
  mirror?: boolean;
  objectFit: "cover" | "contain";
  /** Phones draw video on surfaces of their own. In a page the order of the views is enough. */
  zOrder?: number;
  style?: StyleProp<ViewStyle>;
  testID?: string;
}

function useStream<Element extends HTMLMediaElement>(streamURL: string) {
  const ref = useRef<Element>(null);
  useEffect(() => {
    const element = ref.current;
    if (!element) return;
    element.srcObject = streamAt(streamURL) ?? null;
    return () => {
      element.srcObject = null;
    };
  }, [streamURL]);
  return ref;
}

export function StreamVideo({ streamURL, mirror, objectFit, style, testID }: RTCViewProps) {
  const ref = useStream<HTMLVideoElement>(streamURL);
  const scale = mirror ? "-1 1" : undefined;
  return (
    <View style={[{ overflow: "hidden" }, style]} testID={testID}>
      <LiveVideo
        ref={ref}
        style={{ position: "absolute", width: "100%", height: "100%", objectFit, scale }}
      />
    </View>
  );
}

/** A browser decodes a remote voice, and reports its energy, only while an element plays it. */
export function StreamAudio({ streamURL, outputId }: { streamURL: string; outputId: string | undefined }) {
  const ref = useStream<HTMLAudioElement>(streamURL);
  useEffect(() => {
    if (outputId === undefined) return;
    // An element starts on the default output, which it calls "". Any other name makes it switch outputs.
    const sinkId = outputId === "default" ? "" : outputId;
    ref.current?.setSinkId?.(sinkId).catch((error) => console.warn("[conference] output refused:", error));
  }, [ref, outputId]);
  // biome-ignore lint/a11y/useMediaCaption: a live voice has no captions
  return <audio ref={ref} autoPlay />;
}
