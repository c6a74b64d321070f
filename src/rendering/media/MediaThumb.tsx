import type { ChatMessage } from "../../chatdata/model/message";
import { Image, StyleSheet } from "../../foundation/trackedToolkit";
import { BlurhashImage } from "./BlurhashImage";
import { usePictureUri } from "./mediaStatus";

interface MediaThumbProps {
  message: ChatMessage;
  resizeMode?: "cover" | "contain";
}

/** Fills its parent with the blurred placeholder of a photo or video and, over it, the small picture. */
export function MediaThumb({ message, resizeMode = "cover" }: MediaThumbProps) {
  const uri = usePictureUri(message);
  const hash = message.media?.blurhash;
  return (
    <>
      {hash ? <BlurhashImage hash={hash} /> : null}
      {uri ? <Image source={{ uri }} resizeMode={resizeMode} style={StyleSheet.absoluteFill} /> : null}
    </>
  );
}
