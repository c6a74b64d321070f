import { setTimer } from "../clock";
import { companionOf, phoneAddress } from "./desk/addresses";
import { element } from "./page/element";
import { showNotice } from "./page/notice";
import { profile } from "./profile";
import { texts } from "./texts";

/** After a reload the page before may hold the lock a moment longer. */
const GRACE_MS = 700;

const lockOf = (profileName: string) => `platform:${profileName}`;

function showOtherTab(): HTMLElement {
  const notice = showNotice(texts().otherTabTitle, texts().otherTabHint);
  void offerOtherProfile(notice);
  return notice;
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
    notice = showOtherTab();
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
