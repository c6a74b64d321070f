import type { ComponentRef } from "react";
import type { G } from "react-native-svg";

export * from "react-native-svg";

/** Transforms and fades a mounted group without a render, which is cheap enough for every frame. */
export function moveGroup(
  group: ComponentRef<typeof G>,
  { matrix, opacity }: { matrix: readonly number[]; opacity: number },
): void {
  // In a browser the library takes the attributes from `style`, which its types do not say.
  const attributes: object = { style: { transform: matrix, opacity } };
  group.setNativeProps(attributes);
}
