import { setTimer } from "../clock";
import { companionOf, phoneAddress } from "./desk/addresses";
import { element } from "./page/element";
import { profile } from "./profile";
import { texts } from "./texts";

/** After a reload the page before may hold the lock a moment longer. */
const GRACE_MS = 700;

function showNotice(): HTMLElement {
  const otherProfile = phoneAddress(location.href, companionOf(profile));
  const notice = element(
    "div",
    { className: "notice", role: "alert" },
    element("div", { className: "mascot" }),
    element("h2", {}, texts().otherTabTitle),
    element("p", {}, texts().otherTabHint),
    element("a", { href: otherProfile, target: "_top" }, texts().otherProfile),
  );
  return (document.querySelector("main") ?? document.body).appendChild(notice);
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
