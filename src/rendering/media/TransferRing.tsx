import { type ChatMessage, mediaAddress } from "../../chatdata/model/message";
import { useMediaProgress } from "../../media/transfer/progressStore";
import { ProgressRing } from "../../uikit/UiKit";

/** Follows the transfer by itself, so that a tick of progress redraws nothing but the ring. */
export function TransferRing({ message, size }: { message: ChatMessage; size?: number }) {
  return <ProgressRing size={size} progress={useMediaProgress(mediaAddress(message))} />;
}
