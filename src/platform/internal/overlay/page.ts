import { type ReactNode, useEffectEvent, useLayoutEffect, useRef } from "react";
import { addOpenWindow } from "../../openWindows";
import { keepOwnScale } from "../../ownScale";
import { claimBack } from "../backButton";
import { mountOverlay } from "./Overlay";
import { useOverlay } from "./state";

export interface PageProps<Result> {
  /** Without a result the user has left the page. */
  onDone(result?: Result): void;
  onError(error: unknown): void;
}

/** Covers the app with a page of the layer, until that page has a result. */
export function showPage<Result>(draw: (props: PageProps<Result>) => ReactNode): Promise<Result | undefined> {
  mountOverlay();
  const releaseScale = keepOwnScale();
  return new Promise<Result | undefined>((onDone, onError) => {
    useOverlay.setState({ page: { content: draw({ onDone, onError }), leave: () => onDone(undefined) } });
  }).finally(() => {
    releaseScale();
    useOverlay.setState({ page: undefined });
  });
}

/** `onPutAway` closes a page for good that has to clear the screen. */
export function useModalFrame(onBack: () => void, onPutAway = onBack) {
  const frame = useRef<HTMLDialogElement>(null);
  const putAway = useEffectEvent(onPutAway);
  useLayoutEffect(() => addOpenWindow(() => void putAway()), []);
  useLayoutEffect(() => {
    frame.current?.showModal();
    return claimBack("modal", () => {
      onBack();
      return true;
    }).remove;
  }, [onBack]);
  return frame;
}
