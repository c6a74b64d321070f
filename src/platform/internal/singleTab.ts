import { setTimer } from "../clock";
import { companionOf, phoneAddress } from "./desk/addresses";
import { element } from "./page/element";
import { showNotice } from "./page/notice";
import { profile } from "./profile";
import { texts } from "./texts";

/** After a reload the page before may hold the lock a moment longer. */
const GRACE_MS = 700;

function showOtherTab(): HTMLElement {
  const { otherTabTitle, otherTabHint, otherProfile } = texts();
  const href = phoneAddress(location.href, companionOf(profile));
  return showNotice(otherTabTitle, otherTabHint, element("a", { href, target: "_top" }, otherProfile));
}

/** Resolves once this tab holds the profile, which it then does until it is closed. */
export function becomeOnlyTab(onRefused: () => void): Promise<void> {
  let notice: HTMLElement | undefined;
  const cancelNotice = setTimer(() => {
    onRefused();
    notice = showOtherTab();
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
