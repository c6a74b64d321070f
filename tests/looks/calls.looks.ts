/*
 * Takes the pictures of the calls screens: the empty list, an incoming video call, a voice call
 * that turns into video, and the history at the end. The other person's phone dials and hangs up,
 * while the page being photographed declines nothing itself.
 */
import { button } from "../e2e/steps/account";
import { dial, pressCallControl } from "../e2e/steps/calls";
import { becomeContacts } from "../e2e/steps/contacts";
import { scenes } from "./stage/scenes";

scenes("calls", async ({ page, signUp, bringOn, inEnglish, text, press, shoot }) => {
  const [anna, vera] = await Promise.all([signUp(), bringOn("vera")]);
  await inEnglish(() => becomeContacts(page, anna, vera.phone, vera));
  await press("tabs.calls");
  await shoot("empty", "calls.emptyTitle");

  await dial(vera.phone, anna, "video");
  await shoot("incoming", "call.incomingEyebrow");
  await pressCallControl(vera.phone, "End call");
  await press("call.videoCall");
  await button(vera.phone, "Decline").click();
  // The old call has to leave the page before the next one is dialled, or later steps could find
  // its controls instead of the new ones.
  await page.getByTestId("active-call").waitFor({ state: "detached" });

  await dial(vera.phone, anna);
  await press("call.accept");
  await shoot("voice", "call.linkOk");
  await press("call.sound");
  await shoot("sound", page.getByRole("dialog", { name: text("call.soundTitle") }));
  await pressCallControl(vera.phone, "Camera");
  await pressCallControl(page, text("call.camera"));
  await page.keyboard.press("Escape");
  await shoot("video", page.getByTestId("remote-video"));
  await pressCallControl(vera.phone, "End call");
  await page.getByTestId("active-call").waitFor({ state: "detached" });
  await shoot("history", "calls.incoming");
});
