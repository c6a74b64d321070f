import { setTimer } from "../clock";
import { companionOf, phoneAddress } from "./desk/addresses";
import { element } from "./page/element";
import { profile } from "./profile";
import { texts } from "./texts";

/** After a reload the page before may hold the lock a moment longer. */
const GRACE_MS = 700;

const lockOf = (profileName: string) => `platform:${profileName}`;

function showNotice(): HTMLElement {
  const notice = element(
    "div",
    { className: "notice", role: "alert" },
    element("div", { className: "mascot" }),
    element("h2", {}, texts().otherTabTitle),
    element("p", {}, texts().otherTabHint),
  );
  void offerOtherProfile(notice);
  return (document.querySelector("main") ?? document.body).appendChild(notice);
}

/** When that one is open too, its notice would only lead back here. */
async function offerOtherProfile(notice: HTMLElement): Promise<void> {
  const other = companionOf(profile);
  const { held } = await navigator.locks.query();
  if (held?.some(({ name }) => name === lockOf(other))) return;
  const href = phoneAddress(location.href, other);
  notice.append(element("a", { href, target: "_top" }, texts().otherProfile));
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
    navigator.locks.request(lockOf(profile), holdForever).catch(reject);
  });
}
