/*
 * Drives external sign-in on a scripted phone, from the provider's credential to the screen, alert
 * or signed-in user it ends in. The tests script the native modules and the server's answers, then
 * start a sign-in with mocked navigate and setBusy. Yandex stands for the handling of answers,
 * Google for backing out and for the way through the browser, and VK for the exchange that the
 * server starts. The parser of the return link is tested by itself.
 */
import { describe, expect, it, vi } from "vitest";
import { fullUser, ok, refusal, scriptedPhone } from "../../../tests/support/scriptedPhone";
import type { ExternalProvider } from "../../wire/auth";
import { extractExchangeCode } from "./identityProviders";

/** Somebody has signed out on this phone before. */
async function atLoginScreen() {
  const phone = await scriptedPhone({
    load: async () => ({ ...(await import("./externalLogin")), ...(await import("./recoveryDraft")) }),
  });
  phone.endStay();
  const navigate = vi.fn();
  const setBusy = vi.fn();
  const logIn = (provider: ExternalProvider) => phone.startExternalLogin(provider, { navigate }, setBusy);
  return { ...phone, ...phone.testPlatform, navigate, setBusy, logIn };
}

describe("the answer to a provider's credential", () => {
  it.each([
    ["ExternalLinkOtp", ok({ type: "auth.authorizationCodeRequired", authHash: "h" }), { authHash: "h" }],
    ["ExternalUsername", ok({ type: "auth.authorizationSignUpRequired", authHash: "h" }), { authHash: "h" }],
    ["RecoveryCode", ok({ type: "auth.authorizationRecoveryRequired", emailPattern: "a***" }), undefined],
    ["Blocked", refusal(403, "USER_BLOCKED", { reason: "spam" }), { reason: "spam" }],
  ])("can lead to %s", async (route, answer, params) => {
    const phone = await atLoginScreen();
    phone.identity.answer("YandexAuth", "anna");
    phone.server.on("auth.importExternalAuthorization", answer);
    await phone.logIn("yandex");
    // toEqual ignores keys that are undefined, so { authHash: "h" } also matches when fields such
    // as emailMask are passed on without a value.
    expect(phone.navigate.mock.calls).toEqual([[route, params]]);
    // Only the RecoveryCode row has no params, and only that answer leaves a recovery draft
    // behind.
    expect(phone.useRecoveryDraftStore.getState().draft?.lockedByProtection).toBe(params ? undefined : true);
  });

  // The rows take different ways to an alert: an answer of unknown type, a rate limit, a known
  // code under 403, and a bare status that leaves only the fallback text.
  it.each([
    ["Обновите приложение", ok({ type: "auth.somethingNew" })],
    ["Подождите 5 сек", refusal(429, "FLOOD_WAIT", { retryAfter: 5 })],
    ["Аккаунта с этим входом нет", refusal(403, "REGISTRATION_CLOSED")],
    ["Не удалось войти через Яндекс", { status: 502 }],
  ])("can be the alert «%s»", async (text, answer) => {
    const phone = await atLoginScreen();
    phone.identity.answer("YandexAuth", "anna");
    phone.server.on("auth.importExternalAuthorization", answer);
    await phone.logIn("yandex");
    expect(phone.alerts.shown).toMatchObject([{ message: expect.stringContaining(text) }]);
    // Busy goes off again after a failure, and just once.
    expect(phone.setBusy.mock.calls).toEqual([[true], [false]]);
  });
});

it("backing out at the provider ends without a word", async () => {
  const phone = await atLoginScreen();
  phone.identity.answer("GoogleAuth", "cancel");
  await phone.logIn("google");
  expect([phone.alerts.shown, phone.server.calls("auth.importExternalAuthorization")]).toEqual([[], []]);
});

// The columns are the host's push service, the button pressed in the alert, and how often the
// browser screen is opened. Without a button no alert is awaited.
it.each([
  ["without asking on a phone that lacks its services", "HMS", undefined, 1],
  ["when its own sign-in fails and the user agrees", "FCM", "Открыть браузер", 1],
  ["only if the user agrees", "FCM", "Отмена", 0],
])("Google signs in through the browser %s", async (_, service, button, opened) => {
  const phone = await atLoginScreen();
  phone.native.set("HmsAvailability", { getAvailablePushService: async () => service });
  // The blank message makes the code fall back on its own text, which is expected in the alert
  // below.
  phone.identity.answer("GoogleAuth", Object.assign(new Error(" "), { code: "NO_CREDENTIAL" }));
  // Not awaited yet: the attempt stays pending until a button is pressed, so waiting here would
  // never end.
  const attempt = phone.logIn("google");
  if (button) {
    const alert = await vi.waitUntil(() => phone.alerts.shown[0]);
    expect(alert.message).toContain("Приложение Google не смогло выдать доступ.");
    phone.alerts.press(button);
  }
  await attempt;
  // Gives an empty list for 0 and one route for 1, so count and destination are checked together.
  expect(phone.navigate.mock.calls.map(([route]) => route)).toEqual(Array(opened).fill("ExternalWebAuth"));
});

it("VK's code goes back with the server's state and both device ids", async () => {
  const phone = await atLoginScreen();
  const tokens = { accessToken: "access", refreshToken: "refresh" };
  phone.native.set("VkAuth", { authorize: async () => ({ code: "c", deviceId: "vk" }) });
  phone.server.on("auth.startVkAuthorization", ok({ state: "s", codeChallenge: "x" }));
  phone.server.on(
    "auth.importVkAuthorization",
    ok({ type: "auth.authorization", user: fullUser("anna"), tokens }),
  );
  await phone.startVkLogin({ navigate: phone.navigate }, phone.setBusy);

  const deviceId = await phone.getOrCreateDeviceId();
  const [exchange] = phone.server.calls("auth.importVkAuthorization");
  // VK's device id and the phone's own differ, so mixing up the two would show.
  expect(exchange?.data).toEqual({ state: "s", code: "c", vkDeviceId: "vk", deviceId });
  expect(phone.auth().user?.id).toBe("anna");
});

// In the first link xcode is passed over, the code ends at the next & and %2B is decoded to a plus
// sign. In the second a lone % cannot be decoded, and the third is a link for something else.
it.each([
  ["zuna://auth/google?xcode=1&code=a%2Bb&next=2", "a+b"],
  ["zuna://auth/google?code=%", undefined],
  ["zuna://payment?code=a", undefined],
])("the return link %s carries the code %s", (link, code) => {
  expect(extractExchangeCode(link)).toBe(code);
});
