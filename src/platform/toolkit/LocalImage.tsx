/*
 * Draws one picture in a clipped frame. A file first gets an address from `useFileUrl`, with its
 * header checked, while a data address is used as it is. Trouble in either step ends in `fail`,
 * which removes the picture and tells the caller; a decoded picture ends in `succeed`.
 */
import { type ComponentRef, type CSSProperties, type Ref, type SyntheticEvent, useState } from "react";
import type { ImageProps } from "react-native";
import { StyleSheet, View } from "react-native-web";
import { checkPictureHeader } from "../internal/pictures/header";
import { useFileUrl } from "../internal/useFileUrl";

export interface LocalImageProps extends Omit<ImageProps, "onError" | "onLoad"> {
  onLoad?(event: { nativeEvent: { source: { uri: string; width: number; height: number } } }): void;
  onError?(event: { nativeEvent: { error: string } }): void;
}

const FITS: Record<string, CSSProperties["objectFit"]> = { contain: "contain", stretch: "fill" };

/**
 * The picture fills the frame, which takes the touches in its place. The transparent colour hides
 * the alternative text that a browser would draw.
 */
const FILL: CSSProperties = {
  position: "absolute",
  width: "100%",
  height: "100%",
  color: "transparent",
  pointerEvents: "none",
};

export const isFile = (uri: string) => uri.startsWith("file://");

/**
 * Shows a file or a data address with one element. The image of react-native-web loads each picture three times over
 * and decodes it even far out of sight, which a list of photos cannot afford while it scrolls.
 */
export function LocalImage({
  uri,
  source: _source,
  resizeMode = "cover",
  blurRadius,
  style,
  onLoad,
  onError,
  onLoadEnd,
  ...view
}: LocalImageProps & { uri: string; ref?: Ref<ComponentRef<typeof View>> }) {
  // Hooks must run in every render, so a data address passes undefined here instead of skipping
  // the call.
  const fileUrl = useFileUrl(
    isFile(uri) ? uri : undefined,
    ({ message }) => fail(message),
    checkPictureHeader,
  );
  const url = isFile(uri) ? fileUrl : uri;
  // Keeps the failed address and not a flag, so that another address is tried without any reset.
  const [brokenUrl, setBrokenUrl] = useState<string>();

  function fail(error: string) {
    setBrokenUrl(url);
    onError?.({ nativeEvent: { error } });
    onLoadEnd?.();
  }

  function succeed({ currentTarget: { naturalWidth, naturalHeight } }: SyntheticEvent<HTMLImageElement>) {
    // Reports the caller's `uri`, not the address made for the file.
    onLoad?.({ nativeEvent: { source: { uri, width: naturalWidth, height: naturalHeight } } });
    onLoadEnd?.();
  }

  return (
    <View {...view} style={[styles.frame, style]}>
      {url !== undefined && url !== brokenUrl && (
        <img
          src={url}
          alt={view["aria-label"] ?? view.accessibilityLabel ?? ""}
          onLoad={succeed}
          onError={() => fail("The picture could not be decoded.")}
          style={{
            ...FILL,
            objectFit: FITS[resizeMode] ?? "cover",
            filter: blurRadius ? `blur(${blurRadius}px)` : undefined,
          }}
        />
      )}
    </View>
  );
}

const styles = StyleSheet.create({ frame: { overflow: "hidden" } });
