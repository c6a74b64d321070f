import { useEffectEvent, useLayoutEffect } from "react";
import type { ModalProps } from "react-native";
import { Modal as WebModal } from "react-native-web";
import { claimBack } from "../internal/backButton";

export function Modal({ children, ...props }: ModalProps) {
  return (
    <WebModal {...props}>
      {props.visible !== false && <BackClaim onBack={props.onRequestClose} />}
      {children}
    </WebModal>
  );
}

/** Stands before the content, so that a modal inside it claims later and is asked first. */
function BackClaim({ onBack }: { onBack?(event?: unknown): void }) {
  const onPress = useEffectEvent(() => {
    onBack?.();
    return true;
  });
  useLayoutEffect(() => claimBack("modal", onPress).remove, []);
  return null;
}
