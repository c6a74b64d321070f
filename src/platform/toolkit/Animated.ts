import { Animated as WebAnimated } from "react-native-web";
import { Image } from "./Image";
import { Text } from "./Text";
import { View } from "./views";

/** Animates this toolkit's components, so that an animated text scales like any other. */
export const Animated: Record<string, unknown> = {
  ...WebAnimated,
  Image: WebAnimated.createAnimatedComponent(Image),
  Text: WebAnimated.createAnimatedComponent(Text),
  View: WebAnimated.createAnimatedComponent(View),
};
