import { type ChatMessage, mediaAddress } from "../../chatdata/model/message";
import { useMediaProgress } from "../../media/transfer/progressStore";
import { ProgressRing } from "../../uikit/UiKit";

interface TransferRingProps {
  message: ChatMessage;
  size?: number;
  color?: string;
  trackColor?: string;
}

/** Follows the transfer by itself, so that a tick of progress redraws nothing but the ring. */
export function TransferRing({ message, ...look }: TransferRingProps) {
  return <ProgressRing {...look} progress={useMediaProgress(mediaAddress(message))} />;
}
