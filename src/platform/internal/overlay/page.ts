import { type ReactNode, useLayoutEffect, useRef } from "react";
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
  return new Promise<Result | undefined>((onDone, onError) => {
    useOverlay.setState({ page: draw({ onDone, onError }) });
  }).finally(() => useOverlay.setState({ page: undefined }));
}

export function useModalFrame(onBack: () => void) {
  const frame = useRef<HTMLDialogElement>(null);
  useLayoutEffect(() => {
    frame.current?.showModal();
    return claimBack("modal", () => {
      onBack();
      return true;
    }).remove;
  }, [onBack]);
  return frame;
}
