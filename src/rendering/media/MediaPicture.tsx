import type { ChatMessage } from "../../chatdata/model/message";
import { Image, StyleSheet, View } from "../../foundation/trackedToolkit";
import { BlurhashImage } from "./BlurhashImage";
import { pictureUriOf } from "./mediaStatus";

/** Fills its parent with a photo or a video's poster, over the blur that stands in until it is there. */
export function MediaPicture({ message, label }: { message: ChatMessage; label: string }) {
  const uri = pictureUriOf(message);
  return (
    <View accessibilityRole="image" accessibilityLabel={label} style={StyleSheet.absoluteFill}>
      <BlurhashImage hash={message.media?.blurhash} />
      {uri && (
        <Image testID="media-picture" source={{ uri }} resizeMode="cover" style={StyleSheet.absoluteFill} />
      )}
    </View>
  );
}
