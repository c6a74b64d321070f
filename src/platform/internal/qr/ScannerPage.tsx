/*
 * Shows the camera full-page and ends with the first code read from its picture. The effect opens
 * the camera, feeds the video element and watches that element, all tied to one cleanup. A code,
 * the cancel button and the closing of the dialog all end in `onDone`, which only the code gives a
 * text.
 */
import "../pickers/cameraPage.css";
import "./scannerPage.css";
import { useEffect, useRef } from "react";
import { LiveVideo } from "../LiveVideo";
import { type PageProps, showPage, useModalFrame } from "../overlay/page";
import { closeCamera, openCamera } from "../pickers/capture";
import type { ScannerWords } from "./scans";
import { watchForCode } from "./watchForCode";

/** Gives the text of the first code that comes into view, or nothing when the user leaves the page. */
export function showScannerPage(words: ScannerWords): Promise<string | undefined> {
  return showPage<string>((props) => <ScannerPage {...props} words={words} />);
}

function ScannerPage({ words, onDone, onError }: PageProps<string> & { words: ScannerWords }) {
  const frame = useModalFrame(onDone);
  const view = useRef<HTMLVideoElement>(null);

  useEffect(() => {
    const video = view.current;
    if (!video) return;
    const opening = openCamera("scan", "environment");
    opening.then((stream) => {
      video.srcObject = stream;
    }, onError);
    // Watching may start before the stream is there, because a video without a current picture
    // yields no code.
    const stopWatching = watchForCode(video, onDone);
    return () => {
      stopWatching();
      // The camera may still be opening when the page goes, so the closing waits for the stream.
      opening.then(closeCamera, onError);
    };
  }, [onDone, onError]);

  return (
    <dialog
      ref={frame}
      className="layer-frame camera scanner"
      data-own-corners=""
      aria-label={words.prompt}
      onClose={() => onDone()}
    >
      <LiveVideo ref={view} />
      <div className="scanner-window" />
      <p>{words.prompt}</p>
      <button type="button" onClick={() => onDone()}>
        {words.cancel}
      </button>
    </dialog>
  );
}
