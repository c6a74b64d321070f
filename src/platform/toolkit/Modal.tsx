import { useEffectEvent, useLayoutEffect, useRef } from "react";
import type { ModalProps } from "react-native";
import { Modal as WebModal } from "react-native-web";
import { claimBack } from "../internal/backButton";
import { isNode } from "../internal/runtime";
import { addOpenWindow } from "../openWindows";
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
    if (layerOf(marker.current)?.style.visibility === "hidden") return false;
    onBack?.();
    return true;
  });
  useLayoutEffect(() => claimBack("modal", onPress).remove, []);

  useLayoutEffect(() => {
    const layer = layerOf(marker.current);
    if (layer) return addOpenWindow(() => hide(layer));
  }, []);

  useLayoutEffect(() => (marker.current && !isNode ? holdModalFocus(marker.current) : undefined), []);
  return <span ref={marker} hidden />;
}

const layerOf = (inside: HTMLElement | null) => inside?.closest<HTMLElement>("body > div");

/** What is in the layer keeps its state and its size, and a video that plays there pauses until the layer is back. */
function hide(layer: HTMLElement): (() => void) | undefined {
  if (layer.style.visibility === "hidden") return;
  const videos = [...layer.querySelectorAll("video")].filter(({ muted, paused }) => !muted && !paused);
  for (const video of videos) video.pause();
  layer.style.visibility = "hidden";
  return () => {
    layer.style.visibility = "";
    // A window that has closed meanwhile has nothing left to play.
    for (const video of videos) video.play().catch(() => undefined);
  };
}
