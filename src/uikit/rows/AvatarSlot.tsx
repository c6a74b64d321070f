import type { ReactNode } from "react";
import { View } from "../../foundation/trackedToolkit";

/** A fixed box that keeps avatars of different kinds in line, whatever sticks out of them. */
export function AvatarSlot({ size, children }: { size: number; children?: ReactNode }) {
  return <View style={{ width: size, height: size, alignItems: "flex-start" }}>{children}</View>;
}
