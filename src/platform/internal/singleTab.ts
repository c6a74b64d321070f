import { setTimer } from "../clock";
import { useLayerAppearance } from "./layerAppearance";
import { profile } from "./profile";
import { texts } from "./texts";

/** After a reload the page before may hold the lock a moment longer. */
const GRACE_MS = 700;

const NOTICE_STYLE = `
  position: fixed; inset: 0; z-index: 1; display: grid; place-content: center; padding: 32px;
  color-scheme: light dark; background: Canvas; color: CanvasText;
  font: 16px/1.4 system-ui, sans-serif; text-align: center`;

/** Plain elements, and the browser's language: the app that knows better is not loaded. */
function showNotice(): HTMLElement {
  useLayerAppearance.setState({ language: navigator.language.slice(0, 2) });
  const title = Object.assign(document.createElement("h2"), { textContent: texts().otherTabTitle });
  const hint = Object.assign(document.createElement("p"), { textContent: texts().otherTabHint });
  const notice = Object.assign(document.createElement("div"), { role: "alert" });
  notice.style.cssText = NOTICE_STYLE;
  notice.append(title, hint);
  return document.body.appendChild(notice);
}

/** Resolves once this tab holds the profile, which it then does until it is closed. */
export function becomeOnlyTab(onRefused: () => void): Promise<void> {
  let notice: HTMLElement | undefined;
  const cancelNotice = setTimer(() => {
    onRefused();
    notice = showNotice();
  }, GRACE_MS);

  return new Promise((resolve, reject) => {
    const holdForever = () => {
      cancelNotice();
      notice?.remove();
      resolve();
      return new Promise<never>(() => {});
    };
    navigator.locks.request(`platform:${profile}`, holdForever).catch(reject);
  });
}
