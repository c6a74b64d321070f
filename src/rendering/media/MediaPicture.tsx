import { useState } from "react";
import type { ChatMessage } from "../../chatdata/model/message";
import { Image, StyleSheet, View } from "../../foundation/trackedToolkit";
import { BlurhashImage } from "./BlurhashImage";
import { usePictureUri } from "./mediaStatus";

interface MediaPictureProps {
  message: ChatMessage;
  /** What a screen reader calls the picture. */
  label: string;
  onMeasured?(size: { width: number; height: number }): void;
}

/** Fills its parent with a photo or a video's poster, over the blur that stands in until it is there. */
export function MediaPicture({ message, label, onMeasured }: MediaPictureProps) {
  const uri = usePictureUri(message);
  // An own photo's preview takes the place of the picked file, which stays beneath it until it has loaded.
  const [settledUri, settle] = useState(uri);
  const layers = uri === undefined ? [] : [...new Set([settledUri ?? uri, uri])];
  return (
    <View accessibilityRole="image" accessibilityLabel={label} style={StyleSheet.absoluteFill}>
      <BlurhashImage hash={message.media?.blurhash} />
      {layers.map((layer) => (
        <Image
          key={layer}
          testID={layer === uri ? "media-picture" : undefined}
          source={{ uri: layer }}
          resizeMode="cover"
          onLoad={({ nativeEvent }) => onMeasured?.(nativeEvent.source)}
          onLoadEnd={layer === uri ? () => settle(layer) : undefined}
          style={StyleSheet.absoluteFill}
        />
      ))}
    </View>
  );
}
