import {
  type ComponentType,
  type RefAttributes,
  useEffect,
  useEffectEvent,
  useImperativeHandle,
  useRef,
} from "react";
import type { StyleProp, ViewStyle } from "react-native";
import { View } from "react-native-web";
import { setRepeating } from "./clock";
import { isNode } from "./internal/runtime";
import { useFileUrl } from "./internal/useFileUrl";
import { PlatformError } from "./nativeModule";

/** Times are seconds. */
export interface VideoViewProps {
  /** A path, a "file://" address or an address on the web. */
  source: string;
  paused: boolean;
  muted?: boolean;
  repeat?: boolean;
  resizeMode: "cover" | "contain";
  progressEveryMs?: number;
  style?: StyleProp<ViewStyle>;
  testID?: string;
  onReadyForDisplay?(): void;
  onEnd?(): void;
  onError?(error: Error): void;
  onProgress?(event: { currentTime: number }): void;
  /** A key of the headphones or of the keyboard has paused or resumed it. */
  onPausedChange?(paused: boolean): void;
  onLoad?(event: {
    duration: number;
    naturalSize: { width: number; height: number; orientation?: "landscape" | "portrait" };
  }): void;
}

export interface VideoViewHandle {
  seek(seconds: number): void;
}

type Props = VideoViewProps & RefAttributes<VideoViewHandle>;

const DEFAULT_PROGRESS_MS = 250;

function BrowserVideo({ ref, source, paused, progressEveryMs = DEFAULT_PROGRESS_MS, ...props }: Props) {
  const video = useRef<HTMLVideoElement>(null);
  const isFile = /^(file:\/)?\//.test(source);
  const fileAddress = useFileUrl(isFile ? source : undefined, (error) => props.onError?.(error));
  const address = isFile ? fileAddress : source;

  useImperativeHandle(
    ref,
    () => ({
      seek(seconds) {
        if (video.current) video.current.currentTime = seconds;
      },
    }),
    [],
  );

  const reportProgress = useEffectEvent(({ currentTime, paused: isStill }: HTMLVideoElement) => {
    if (!isStill) props.onProgress?.({ currentTime });
  });
  const start = useEffectEvent((element: HTMLVideoElement) => play(element, props.onError));

  useEffect(() => {
    const element = video.current;
    if (!element || !address) return;
    element.src = address;
    return () => {
      // One that is only paused would play on, unseen, at the next press of a media key.
      element.removeAttribute("src");
      element.load();
    };
  }, [address]);

  useEffect(() => {
    const element = video.current;
    if (!element || !address || paused) return;
    start(element);
    return () => element.pause();
  }, [address, paused]);

  useEffect(() => {
    const element = video.current;
    if (element && !paused) return setRepeating(() => reportProgress(element), progressEveryMs);
  }, [paused, progressEveryMs]);

  function reportPause({ currentTarget }: { currentTarget: HTMLVideoElement }) {
    if (currentTarget.paused !== paused && !currentTarget.ended) props.onPausedChange?.(currentTarget.paused);
  }

  return (
    <View style={[{ overflow: "hidden" }, props.style]} testID={props.testID}>
      <video
        ref={video}
        muted={props.muted}
        loop={props.repeat}
        playsInline
        preload="auto"
        style={{ position: "absolute", width: "100%", height: "100%", objectFit: props.resizeMode }}
        onLoadedMetadata={({ currentTarget: { duration, videoWidth: width, videoHeight: height } }) => {
          // Of a picture that it cannot decode, the browser would play the sound alone.
          if (width === 0) return props.onError?.(new PlatformError("BAD_VIDEO", "It has no picture."));
          const orientation = width > height ? "landscape" : "portrait";
          props.onLoad?.({ duration, naturalSize: { width, height, orientation } });
        }}
        onLoadedData={() => props.onReadyForDisplay?.()}
        onPlay={reportPause}
        onPause={reportPause}
        onEnded={() => props.onEnd?.()}
        onSeeked={({ currentTarget }) => {
          // As on a phone, a video that has ended plays on from where it is sought to.
          if (!paused && !currentTarget.ended) play(currentTarget, props.onError);
        }}
        onError={({ currentTarget }) =>
          props.onError?.(new PlatformError("BAD_VIDEO", currentTarget.error?.message))
        }
      />
    </View>
  );
}

function play(element: HTMLVideoElement, onError: Props["onError"]): void {
  element.play().catch((error: DOMException) => {
    // A play that a pause has overtaken is no failure, and a bad file reports itself by its event.
    if (error.name === "NotAllowedError") onError?.(new PlatformError("NOT_ALLOWED", error.message));
  });
}

/** Node has no codecs; a test fires the events itself. */
function SilentVideo({ ref, style, testID = "video" }: Props) {
  useImperativeHandle(ref, () => ({ seek() {} }), []);
  return <View style={style} testID={testID} />;
}

export const VideoView: ComponentType<Props> = isNode ? SilentVideo : BrowserVideo;
