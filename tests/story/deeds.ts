/*
 * Turns what a user does into calls on a running app, nearly all through `device.press`, which
 * tries an action up to four times and then throws its last error. Where a failed try may still
 * have taken effect, the deed hands over a second function that looks at the app, and a yes from
 * it ends the tries. Chats and messages are found by title and text, and the first match counts,
 * so texts should differ within a chat. What ends later than the press, such as delivery or
 * ringing, is awaited with `soon`, for up to a minute of the clock.
 */
import { uuid } from "../../src/platform/random";
import { landscapeJpeg } from "../support/pictures";
import { pause, soon } from "./clock";
import { type Device, must } from "./device";

// What users do. Each gives up only after a few tries, and none asks more of the app than its screens do.

export const PASSWORD = "correct horse";
/**
 * The image size repeats the 80 by 60 of `photo`, so the two have to change together.
 */
const WHOLE_PICTURE = {
  transform: { scale: 1, tx: 0, ty: 0 },
  circleDiameter: 100,
  image: { w: 80, h: 60 },
};

/** Puts the file where a picker leaves it. */
function picked({ app }: Device, content: string | Uint8Array): string {
  // A new name for each pick, so that a later file cannot replace one that the app may still be
  // reading.
  const path = `${app.cacheDir}/${uuid()}`;
  app.testPlatform.files.put(path, content);
  return path;
}

/**
 * The hue tells the pictures apart: 10 for the avatar, 90 for the mood, and none given for a photo
 * in a chat.
 */
const photo = (hue?: number) => landscapeJpeg({ width: 80, height: 60, hue });

/**
 * Reading `app` from a device throws while no app runs, so this cannot be asked after `kill`.
 */
const isSignedIn = ({ app }: Device) => app.useAuthStore.getState().user !== null;

/**
 * Sending the code, signing up and applying the result are one press, so a second try begins with
 * a new code and its hash. The check after a failed try is itself a deed: it signs in, with
 * presses of its own, and if that fails too, the next sign-up is tried.
 */
export async function signUp(device: Device): Promise<void> {
  const { name, backend } = device;
  const email = `${name}@zuna.test`;
  await device.start();
  await device.press(
    async ({ authApi, signUp, getOrCreateDeviceId, applyAuthorization }) => {
      const { authHash } = (await authApi.sendCode(email)).data;
      const authorization = await signUp(email, {
        authHash,
        code: await backend.latestCode(email),
        displayName: name,
        userName: `${name}_zuna`,
        password: PASSWORD,
        deviceId: await getOrCreateDeviceId(),
        acceptTerms: true,
        acceptPersonalData: true,
      });
      await applyAuthorization(authorization);
    },
    // The account may be open already, and then its owner signs in.
    () =>
      isSignedIn(device) ||
      signIn(device).then(
        () => true,
        () => false,
      ),
  );
}

/**
 * The login has to be built just as `signUp` builds `userName`, for nothing else carries it from
 * one to the other.
 */
export function signIn(device: Device): Promise<void> {
  return device.press(async ({ authApi, getOrCreateDeviceId, applyExternalResponse }) => {
    const credentials = { login: `${device.name}_zuna`, password: PASSWORD };
    const { data } = await authApi.signIn({ ...credentials, deviceId: await getOrCreateDeviceId() });
    await applyExternalResponse(data, {
      navigate: (...[route]) => {
        throw new Error(`the sign-in led to ${route}`);
      },
    });
  });
}

export async function becomeContacts(one: Device, other: Device): Promise<void> {
  // Both ids are read before anything is pressed, so a device that is not signed in fails here and
  // leaves no half-made contact.
  const [oneId, otherId] = [one.userId, other.userId];
  await one.press(
    ({ contactActions }) => contactActions.invite(otherId),
    ({ useContactsStore }) => useContactsStore.getState().outgoing.some(({ userId }) => userId === otherId),
  );
  // Nothing waits for the invitation to arrive first. If accepting throws because it is too early,
  // the press repeats it three seconds later.
  await other.press(
    ({ contactActions }) => contactActions.accept(oneId),
    ({ useContactsStore }) => useContactsStore.getState().contacts.some(({ userId }) => userId === oneId),
  );
}

/**
 * A press drops what its action returns, so callers get no conversation from this and look the
 * chat up by its title.
 */
export const openChat = (device: Device, peer: Device) => {
  const { userId } = peer;
  return device.press(({ resolveDirectConversation }) => resolveDirectConversation(userId));
};

/** The row shows how its message fares, and has a retry button when that went wrong. */
export const untilSent = (device: Device, title: string, body: string) =>
  soon(async () => {
    // The row is read anew in each round, since a message held from before would keep its old
    // status.
    const { conversationId, msgId, status } = await device.message(title, body);
    // The claim below still judges the status from before the retry. A round that reads "failed"
    // therefore retries, throws, and leaves it to the next round, 50 ms later, to read the new
    // status.
    if (status === "failed") await device.app.retrySendMessage(conversationId, msgId);
    must(status === "sent", `${device.name}'s "${body}" is sent, not ${status}`);
  });

/**
 * The check keeps a text from being sent twice: once a failed press has left a row, the message is
 * not written again, and `untilSent` takes over with the retry button. An older message with the
 * same text would pass for that row, so `body` should be new to the chat.
 */
export async function write(device: Device, title: string, body: string): Promise<void> {
  const { id, peerUserId } = await device.chat(title);
  const hasRow = async () => (await device.messages(title)).some((row) => row.body === body);
  await device.press(({ sendTextMessage }) => sendTextMessage(id, peerUserId, { body }), hasRow);
  await untilSent(device, title, body);
}

export async function edit(device: Device, title: string, old: string, body: string): Promise<void> {
  // Looked up once, outside the press. After a try that did change the text but reported an error,
  // a search for `old` would no longer find the message.
  const message = await device.message(title, old);
  const { id, peerUserId } = await device.chat(title);
  await device.press(({ sendEditMessage }) => sendEditMessage(id, peerUserId, message, { body }));
}

export async function deleteForAll(device: Device, title: string, body: string): Promise<void> {
  // Found before the press for the same reason as in `edit`: a repeat must not depend on the text
  // still being there.
  const message = await device.message(title, body);
  const { id, peerUserId } = await device.chat(title);
  await device.press(({ sendDeleteMessage }) => sendDeleteMessage(id, peerUserId, message));
}

export async function react(device: Device, title: string, body: string, emoji: string): Promise<void> {
  const message = await device.message(title, body);
  const { id, peerUserId } = await device.chat(title);
  // A repeat sends the same list of one emoji again, so the tries do not add up.
  await device.press(({ sendReaction }) => sendReaction(id, peerUserId, message, [emoji]));
}

/** Scrolls to the end of the chat. */
export async function read(device: Device, title: string): Promise<void> {
  // Takes the last row as the end of the chat, which relies on the rows coming oldest first. An
  // empty chat fails with the claim.
  const last = must((await device.messages(title)).at(-1), `"${title}" has a message`);
  // Called directly and not awaited: there is no second try, and the deed may end before the
  // server knows of it.
  device.app.advanceReadUpTo(last.conversationId, last.sentAt);
}

export async function pinForAll(device: Device, title: string, body: string): Promise<void> {
  const { conversationId, senderId, msgId } = await device.message(title, body);
  await device.press(({ usePinnedMessagesStore }) =>
    usePinnedMessagesStore.getState().changePins(conversationId, { senderId, msgId }, ["all"], true),
  );
}

/**
 * `body` is the caption in both cases, and for a file it is also the content. The row is found by
 * that caption.
 */
export async function attach(device: Device, title: string, body: string, kind: "photo" | "file") {
  const { id } = await device.chat(title);
  // The file is laid down once, so each try queues the same path.
  const srcPath = picked(device, kind === "photo" ? photo() : body);
  const pick = { mime: kind === "photo" ? "image/jpeg" : "text/plain", tempSource: true } as const;
  const hasRow = async () => (await device.messages(title)).some((row) => row.body === body);
  await device.press(
    ({ enqueueMediaBatch }) =>
      enqueueMediaBatch(id, [{ mediaKind: kind, srcPath, pick }], { caption: { body } }),
    hasRow,
  );
  // The press only has to put the message in the queue. Whether it gets through shows in its
  // status afterwards.
  await untilSent(device, title, body);
}

/** Taps a file until it is there. */
export const download = (device: Device, title: string, body: string) =>
  soon(async () => {
    const message = await device.message(title, body);
    if (message.mediaState !== "downloaded") await device.app.downloadMedia(message);
    // Read a second time, because `message` still holds the state from before the tap. If the file
    // is not there yet, the claim throws and `soon` taps again.
    const { mediaState } = await device.message(title, body);
    must(mediaState === "downloaded", `${device.name} has the file of "${body}", which is ${mediaState}`);
  });

export async function foundGroup(founder: Device, title: string, ...members: Device[]): Promise<void> {
  const ids = members.map(({ userId }) => userId);
  // Made outside the press, so that all tries carry one id. A new id for each try would make a
  // repeat look like another group.
  const randomId = uuid();
  await founder.press(({ groupActions }) => groupActions.create(randomId, title, ids));
  // The group reaches the members by itself, so the deed ends only when each of them has it in the
  // list.
  for (const member of members) await member.chat(title);
}

export const changeName = (device: Device, displayName: string) =>
  device.press(({ accountApi }) => accountApi.updateProfile({ displayName }));

export async function changePicture(device: Device): Promise<void> {
  // `saveAvatar` is given a file address, whereas `attach` hands over the bare path.
  const uri = `file://${picked(device, photo(10))}`;
  await device.press(({ saveAvatar }) => saveAvatar({ uri }, WHOLE_PICTURE));
}

export async function showMood(device: Device): Promise<void> {
  const uri = `file://${picked(device, photo(90))}`;
  await device.press(({ saveAvatar }) =>
    saveAvatar({ uri, target: "mood", moodKind: "smile" }, WHOLE_PICTURE),
  );
  // A press of its own, so that a failed activation does not save the photo again. It takes the
  // first photo of the list, so with several moods the order of that list decides.
  await device.press(({ useMoodPhotosStore }) => {
    const { photos, activate } = useMoodPhotosStore.getState();
    return activate(must(photos[0], "there is a mood").id, 24);
  });
}

export async function reportMessage(device: Device, title: string, body: string): Promise<void> {
  const message = await device.message(title, body);
  const thread = await device.messages(title);
  const { conversationId } = message;
  await device.press(({ reportActions }) =>
    reportActions.reportMessages({ conversationId, selected: [message], thread }, "spam"),
  );
}

export async function shareLocation(device: Device, title: string): Promise<void> {
  const { id, peerUserId } = await device.chat(title);
  // The position is set before sharing starts, so that the first look at it finds one. Its
  // latitude is what `seen.ts` shows as "at 1".
  device.app.testPlatform.location.set({ lat: 1, lon: 2, accuracy: 3 });
  await device.press(({ shareLiveLocation }) => shareLiveLocation(id, peerUserId, 60));
}

export async function call(caller: Device, callee: Device): Promise<void> {
  const { userId } = callee;
  // The wait is inside the press, so an alert that appears while dialling counts as a failed try,
  // and the call is started again.
  await caller.press(async ({ startOutgoingCall, useCallStore }) => {
    startOutgoingCall(userId, callee.name, false);
    await soon(() => must(!useCallStore.getState().dialling, "the server has answered the caller"));
  });
}

const ringingAt = (device: Device) =>
  soon(() => must(device.app.useCallStore.getState().incomingCall, `${device.name}'s phone rings`));

export async function answer(device: Device): Promise<void> {
  // `must` passes the call itself through, and taking its id before the press makes each try
  // accept the same call.
  const { callId } = await ringingAt(device);
  await device.press(({ reportCall }) => reportCall({ type: "accepted", callId }));
  await soon(() => must(device.app.useCallStore.getState().activeCall, `${device.name} is in the call`));
}

/**
 * Reports once, without a press, and does not wait for the call to be gone.
 */
export async function hangUp({ app, name }: Device): Promise<void> {
  const { id } = must(app.useCallStore.getState().activeCall, `${name} is in a call`);
  app.reportCall({ type: "hungUp", callId: id });
}

export const signOut = (device: Device, wipeData = false) =>
  device.press(
    ({ useAuthStore }) => useAuthStore.getState().clearAuth({ wipeData }),
    () => !isSignedIn(device),
  );

export const setPin = (device: Device, pin: string) =>
  device.press(
    ({ applyAccountPin }) => applyAccountPin(pin),
    async ({ useAccountPinStore }) => {
      // Loaded first, as the store may still hold the state from before the failed try.
      await useAccountPinStore.getState().load();
      return useAccountPinStore.getState().state?.type === "accountPinSet";
    },
  );

export const backUp = (device: Device, pin: string) =>
  device.press(({ runBackupNow }) => runBackupNow({ askPin: async () => pin }));

export const restoreBackup = (device: Device, pin: string) =>
  device.press(async ({ fetchBackupState, restoreBackup, resolveRestore, currentStay }) => {
    const backup = await fetchBackupState();
    // Throwing here counts as a failed try, so the state is fetched again, up to four times,
    // before the deed gives up.
    if (backup.type !== "backup.backup") throw new Error("there is no backup");
    await restoreBackup(currentStay(), backup, { kind: "cloud", pin });
    // Comes last, so that a restore which fails does not settle the question as "restored".
    await resolveRestore("restored");
  });

/** The new phone waits on its only screen until the old one has let it in, which sends its history over. */
export async function moveTo(newPhone: Device, oldPhone: Device): Promise<void> {
  await newPhone.start();
  await signIn(newPhone);
  // Refreshes before each look and gives undefined for any other state, which `must` then turns
  // into a failure to be repeated.
  const switchAt = async ({ app }: Device) => {
    const state = await app.usePrimarySwitchStore.getState().refresh();
    return state?.type === "primarySwitchPending" ? state : undefined;
  };
  // That screen, too, repeats this until it is done.
  await soon(async () => {
    const waiting = must(await switchAt(newPhone), "the new phone waits");
    await newPhone.app.prepareAsNewDevice(waiting);
  });
  // The key is awaited only after the new phone has prepared itself, and the approval below comes
  // after both.
  await soon(async () => must((await switchAt(oldPhone))?.transferKey, "the old phone may send its history"));
  await oldPhone.press(
    async ({ approveWithTransfer }) =>
      approveWithTransfer(must(await switchAt(oldPhone), "a new phone asks")),
    () => !isSignedIn(oldPhone),
  );
  // A press that succeeds does not ask its check, so the approval alone does not prove that the
  // old phone is signed out. This clears its session in any case, without telling the server.
  await oldPhone.press(
    ({ useAuthStore }) => useAuthStore.getState().clearAuth({ notifyServer: false }),
    () => !isSignedIn(oldPhone),
  );
  oldPhone.kill();
}

/** The tablet shows a code, which the phone's user types. The phone then sends its history over. */
export async function linkTablet(tablet: Device, phone: Device): Promise<void> {
  await tablet.start();
  let code: string | undefined;
  // Not awaited yet: the tablet polls until the phone approves, so waiting here would keep the
  // phone from ever being pressed.
  const joining = tablet.press(
    async ({ startLinkSession, pollLinkSession }) => {
      const session = await startLinkSession();
      // Each new try of the tablet opens another session and replaces the code, which is why the
      // phone reads it through `shownCode` at every press.
      code = session.code;
      let status = "waiting";
      // Any answer but "waiting" ends the loop. If it is not "linked" either, the claim below
      // throws and the press starts over with a new session.
      while (status === "waiting") {
        await pause(1000);
        status = await pollLinkSession(session);
      }
      must(status === "linked", `the tablet's code is accepted, not ${status}`);
    },
    () => isSignedIn(tablet),
  );
  // Whoever gives up on the phone does not wait for the tablet any more.
  joining.catch(() => undefined);
  const shownCode = () => must(code, "the tablet shows a code");
  await soon(shownCode);
  await phone.press(async ({ useDeviceLinkStore, resolveLinkRequest, approveLink, retryHistory }) => {
    const { phoneStage } = useDeviceLinkStore.getState();
    // After a try that failed only at the history, the link itself is not approved again; just the
    // history is sent once more.
    if (phoneStage.kind === "historyFailed") await retryHistory(phoneStage);
    else await approveLink(await resolveLinkRequest({ code: shownCode() }));
    // Asked of the store again, since `phoneStage` above is the stage from before the action.
    const { kind } = useDeviceLinkStore.getState().phoneStage;
    must(kind === "done", `the tablet has its history, and the phone does not show "${kind}"`);
  });
  // The `catch` above only keeps a rejection from going unhandled. Awaiting the promise itself
  // still throws when the tablet has failed.
  await joining;
}
