import type { ComponentProps } from "react";

/** What a camera sees at this moment. Firefox would lay a button over it that moves the picture out of the page. */
export function LiveVideo(props: ComponentProps<"video">) {
  return <video autoPlay muted playsInline disablePictureInPicture {...props} />;
}
