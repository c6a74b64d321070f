// In a window wider than a phone the page is a desk, on which one or two phones stand. Each is a frame that
// loads this same page, so all that the app knows as its window, modals and alerts included, is the outline.
import "./desk.css";
import { useLayerAppearance } from "../layerAppearance";
import { answerHistoryMove, raiseGuardOnTouch } from "../page/backGuard";
import { element } from "../page/element";
import { lastLook, wearLook } from "../page/look";
import { profile, toProfileName } from "../profile";
import { texts } from "../texts";
import { BESIDE_PARAMETER, companionOf, phoneAddress } from "./addresses";
import { BACK_EVENT } from "./outline";

interface Phone {
  name: string;
  outline: HTMLElement;
  screen: HTMLIFrameElement;
}

const parameter = (name: string) => new URLSearchParams(location.search).get(name);

function setParameter(name: string, value: string | null): void {
  const address = new URL(location.href);
  if (value === null) address.searchParams.delete(name);
  else address.searchParams.set(name, value);
  history.replaceState(history.state, "", address);
}

export function openDesk(): void {
  const add = element("button", { className: "desk-add", onclick: () => setBeside(companionOf(profile)) });
  const remove = element("button", { className: "desk-remove", onclick: () => setBeside(null) }, "×");
  const hint = element("p", { className: "desk-hint" });

  const first = makePhone(parameter("profile"));
  // A link is for the first phone alone, and a reload must not repeat it.
  setParameter("link", null);
  let second: Phone | undefined;
  let inUse = first;

  function makePhone(wantedProfile: string | null): Phone {
    const name = toProfileName(wantedProfile);
    const screen = element("iframe", { src: phoneAddress(location.href, wantedProfile) });
    const caption = element("header", {}, element("span", {}, wantedProfile || name));
    const phone = { name, screen, outline: element("div", { className: "desk-phone" }, caption, screen) };
    screen.onload = () => {
      const { contentWindow } = screen;
      if (!contentWindow) return;
      raiseGuardOnTouch(contentWindow);
      contentWindow.addEventListener("focus", () => use(phone));
      if (phone === inUse) contentWindow.focus();
    };
    return phone;
  }

  function use(phone: Phone): void {
    inUse = phone;
    for (const one of [first, second]) one?.outline.toggleAttribute("data-in-use", one === phone);
  }

  function setBeside(wantedProfile: string | null): void {
    setParameter(BESIDE_PARAMETER, wantedProfile);
    second?.outline.remove();
    second = wantedProfile ? makePhone(wantedProfile) : undefined;
    if (second) {
      second.outline.firstElementChild?.append(remove);
      first.outline.after(second.outline);
    }
    add.hidden = second !== undefined;
    use(second ?? first);
    inUse.screen.contentWindow?.focus();
    dress();
  }

  /** The desk follows the first phone's scheme and language. */
  function dress(): void {
    const look = lastLook();
    wearLook(look);
    useLayerAppearance.setState(look);
    add.textContent = texts().addPhone;
    remove.ariaLabel = remove.title = texts().removePhone;
    hint.textContent = texts().codesHint;
    for (const phone of [first, second]) phone?.screen.setAttribute("title", texts().phoneOf(phone.name));
    document.title = ["Zuna", first.name, second?.name].filter(Boolean).join(" · ");
  }

  const desk = element(
    "div",
    { className: "desk" },
    element("div", { className: "desk-row" }, first.outline, add),
    hint,
  );
  if (parameter("device") === "tablet") desk.dataset.device = "tablet";
  document.querySelector("#root")?.replaceChildren(desk);
  setBeside(parameter(BESIDE_PARAMETER));
  use(first);

  const pressBack = () =>
    inUse.screen.contentWindow?.dispatchEvent(new Event(BACK_EVENT, { cancelable: true })) === false;
  addEventListener("popstate", () => answerHistoryMove(pressBack));
  addEventListener("storage", dress);
  // The desk has no use for the keyboard: a press on the ground leaves it with the phone that has it.
  desk.onmousedown = (event) => event.preventDefault();
}
