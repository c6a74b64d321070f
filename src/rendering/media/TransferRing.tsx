import type { ComponentProps } from "react";
import { type ChatMessage, mediaAddress } from "../../chatdata/model/message";
import { useMediaProgress } from "../../media/transfer/progressStore";
import { ProgressRing } from "../../uikit/UiKit";

type RingLook = Omit<ComponentProps<typeof ProgressRing>, "progress">;

/** Follows the upload or download of a message, so that a step of it redraws nothing but the ring. */
export function TransferRing({ message, ...look }: RingLook & { message: ChatMessage }) {
  return <ProgressRing {...look} progress={useMediaProgress(mediaAddress(message))} />;
}
