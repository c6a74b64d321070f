// This folder turns the server's pushes into changes of stores, notifications and wishes to navigate.
// Every push enters here, whichever service brought it and whatever state the app is in.

import {
  dismissGroupCallInvite,
  parseGroupCallIncoming,
  presentGroupCallIncoming,
} from "../../calls/group/invites";
import { reportCall } from "../../calls/signalling/runner";
import { whenCallWorkDone } from "../../calls/state/callWork";
import { notePushPts } from "../../engine/updates/updatesService";
import { diagLog } from "../../foundation/diagnostics/diagLog";
import { refreshPrimarySwitch } from "../../security/primarySwitch/refreshPrimarySwitch";
import { useAuthStore } from "../../session/account/authStore";
import { currentStay } from "../../session/account/stay";
import { hydrateLocale } from "../../session/language/langpack";
import { serverClock } from "../../session/serverClock";
import { plainName } from "../../wire/names";
import {
  handleServiceMessagePush,
  showPeerCompromisedNotification,
  showPrimarySwitchNotification,
} from "./accountNotices";
import { leaveToHub } from "./broughtByHub";
import { handleChatMessagePush } from "./chatMessage";
import { handleContactPush } from "./contact";
import { handleGroupCallEnded, handleGroupCallMute } from "./groupCallSignals";
import { parseIncomingCall } from "./incomingCall";
import type { PushPayload } from "./payload";
import { handlePushTest } from "./pushTest";
import { showStreakReminder } from "./streakReminder";

const LOGGED_IDS = ["messageId", "conversationId", "callId"];

/** A run without a screen starts with nothing in memory, and ends as soon as `work` and all that it set off have. */
export async function withSessionLoaded(work: () => Promise<void>): Promise<void> {
  try {
    await useAuthStore.getState().ensureUserLoaded();
    // Until a sign-out has deleted the push token, pushes still come, and would tell whoever holds the phone.
    if (currentStay().isOver) return;
    await hydrateLocale();
    await work();
  } finally {
    await whenCallWorkDone();
  }
}

/** A notification puts names beside words of its own. */
const withPlainNames = (push: PushPayload): PushPayload =>
  Object.fromEntries(Object.entries(push).map(([key, text]) => [key, text && plainName(text)]));

/** `background` is true when the user does not see the app. Rejects when the push's handler has failed. */
export async function handleRemoteMessage(push: PushPayload | undefined, background: boolean): Promise<void> {
  if (!push) return;
  const data = withPlainNames(push);
  console.log(`[call] пуш ${data.type}, приложение ${background ? "в фоне" : "на экране"}`);
  const ids = LOGGED_IDS.flatMap((name) => (data[name] ? [`${name}=${data[name]}`] : []));
  diagLog("push", [`type=${data.type}`, `fg=${!background}`, ...ids].join(" "));
  try {
    await withSessionLoaded(() => dispatchRemoteMessage(data, background));
  } finally {
    await notePushPts(data.pts);
  }
}

export async function dispatchRemoteMessage(data: PushPayload, background: boolean): Promise<void> {
  const { type, callId, messageId } = data;
  switch (type) {
    case "push_test":
      return handlePushTest(background);
    case "primary_switch":
      void refreshPrimarySwitch();
      if (background) await showPrimarySwitchNotification(data.switchId ?? "");
      return;
    case "peer_compromised":
      if (background) await showPeerCompromisedNotification(data.userId ?? "");
      return;
    case "group_call_incoming": {
      const invite = parseGroupCallIncoming(data);
      if (invite) await presentGroupCallIncoming(invite, background);
      return;
    }
    case "group_call_invite_cancelled":
      if (callId) dismissGroupCallInvite({ callId }, "пуш group_call_invite_cancelled");
      return;
    case "group_call_ended":
      return handleGroupCallEnded(data);
    case "group_call_mute":
      return handleGroupCallMute(data);
    case "incoming_call": {
      const ring = parseIncomingCall(data);
      if (!ring) return console.warn("[call] пуш incoming_call без callId — игнорирую");
      const expiresAt = ring.expiresAt && serverClock.toPhoneTime(ring.expiresAt * 1000) / 1000;
      const by = background ? "hiddenPush" : "push";
      return reportCall({ type: "rang", call: { ...ring, expiresAt }, by });
    }
    case "streak_reminder":
      return showStreakReminder(data);
    case "chat_message":
      if (!messageId) return;
      return background ? handleChatMessagePush({ ...data, messageId }) : leaveToHub(messageId, data);
    case "call_accepted":
      if (callId) reportCall({ type: "taken", callId });
      return;
    case "call_cancelled":
    case "call_ended":
    case "call_rejected":
      if (callId) reportCall({ type: "ended", callId, reason: data.reason, push: type });
      return;
    case "contact_invite":
    case "contact_accepted":
      return handleContactPush(data);
    case "service_message":
      if (background) await handleServiceMessagePush(messageId);
  }
}
