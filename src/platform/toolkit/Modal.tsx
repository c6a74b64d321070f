import { useEffectEvent, useLayoutEffect, useRef } from "react";
import type { ModalProps } from "react-native";
import { Modal as WebModal } from "react-native-web";
import { claimBack } from "../internal/backButton";
import { isNode } from "../internal/runtime";
import { holdModalFocus } from "./modalFocus";

export function Modal({ children, animationType, ...props }: ModalProps) {
  return (
    // A closed window stays until its animation ends, which without a browser is never.
    <WebModal {...props} animationType={isNode ? "none" : animationType}>
      {props.visible !== false && <KeyClaim onBack={props.onRequestClose} />}
      {children}
    </WebModal>
  );
}

/** Stands before the content, so that a modal inside it claims later and is asked first. */
function KeyClaim({ onBack }: { onBack?(event?: unknown): void }) {
  const marker = useRef<HTMLElement>(null);
  const onPress = useEffectEvent(() => {
    // A window that waits beneath a call is not asked.
    if (marker.current?.closest("[inert]")) return false;
    onBack?.();
    return true;
  });
  useLayoutEffect(() => claimBack("modal", onPress).remove, []);

  useLayoutEffect(() => (marker.current && !isNode ? holdModalFocus(marker.current) : undefined), []);
  return <span ref={marker} hidden />;
}
