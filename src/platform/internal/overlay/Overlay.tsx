import "./overlay.css";
import { useEffect, useState } from "react";
import { createRoot } from "react-dom/client";
import { setTimer } from "../../clock";
import { useLayerAppearance } from "../layerAppearance";
import { isNode } from "../runtime";
import { useWindowSettings } from "../windowSettings";
import { DialogView } from "./DialogView";
import { dialogsInTurn, useOverlay } from "./state";

/** Screen readers speak a live region's changes only, so it must stand empty for a moment first. */
const LIVE_REGION_SETTLE_MS = 100;

const FONT_SIZE = 16;
/** As far as the texts of the app itself grow. */
const MAX_FONT_SCALE = 1.3;

let mounted = false;

/** The layer's own React root. Tests in Node read and answer through `testPlatform` instead. */
export function mountOverlay(): void {
  if (mounted || isNode) return;
  mounted = true;
  createRoot(document.body.appendChild(document.createElement("div"))).render(<Overlay />);
}

function Overlay() {
  const { language, dark } = useLayerAppearance();
  const overlay = useOverlay();
  const { page, toast, announcement } = overlay;
  const fontSize = useWindowSettings(({ fontScale }) => FONT_SIZE * Math.min(fontScale, MAX_FONT_SCALE));
  const [dialog] = dialogsInTurn(overlay);
  const [isLive, setLive] = useState(false);
  useEffect(() => setTimer(() => setLive(true), LIVE_REGION_SETTLE_MS), []);

  return (
    <div className="layer" lang={language} data-scheme={dark ? "dark" : "light"} style={{ fontSize }}>
      {page?.content}
      {dialog && <DialogView key={dialog.id} dialog={dialog} />}
      <div aria-live="polite">
        {isLive && toast && (
          <p key={toast.id} ref={raiseToTop} popover="manual" role="status" className="layer-toast">
            {toast.text}
          </p>
        )}
        {isLive && announcement && (
          <p key={announcement.id} className="spoken">
            {announcement.text}
          </p>
        )}
      </div>
    </div>
  );
}

function raiseToTop(element: HTMLElement | null): void {
  element?.showPopover();
}
