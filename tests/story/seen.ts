/*
 * Writes down the state of running apps as indented text. `whatIsSeenOn` takes the devices in
 * turn, `screensOf` refreshes and reads one of them, `chatOn` does so for each chat, and `textOf`
 * flattens the nested lines. Members, contacts, devices and chats are sorted, so that ids, which
 * differ between runs, do not decide their order, while messages and calls keep the order of their
 * stores.
 */
import type { ChatMessage } from "../../src/chatdata/model/message";
import { type Device, must } from "./device";
import type { App } from "./phone";

// What a user sees who opens every screen: in words, without ids and times, so that two runs can be compared.

/** A line of text, or a heading with what stands below it. */
type Line = string | [heading: string, below: Line[]];

/** A picture needs the card that names it, and the server's list of addresses. */
function pictureOf({ lookUpPerson, useAvatarProvidersStore, buildAvatarUrl }: App, userId: string): string {
  // Somebody without a card counts as having neither picture nor mood.
  const { avatarId, mood } = lookUpPerson(userId).card ?? {};
  const { providers } = useAvatarProvidersStore.getState();
  const isShown = avatarId && buildAvatarUrl(providers, userId, avatarId);
  return [isShown ? "with a picture" : "without a picture", ...(mood ? ["in a mood"] : [])].join(" and ");
}

const nameOf = (app: App, userId: string) => app.resolveMemberName(app.lookUpPerson(userId));

async function chatOn(app: App, id: string): Promise<Line> {
  await app.useChatStore.getState().hydrateConversation(id);
  await app.useReactionsStore.getState().load(id);
  await app.usePinnedMessagesStore.getState().load(id);
  const live = await app.useLiveLocationStore.getState().refresh(id);
  // Read only after the loads above, since a state taken earlier would lack what they brought.
  const { conversations, messages } = app.useChatStore.getState();
  const chat = must(conversations[id], "an open chat is in the list");
  const reactions = must(app.useReactionsStore.getState().byConv[id], "an open chat has its reactions");
  const pins = must(app.usePinnedMessagesStore.getState().pins[id], "an open chat has its pins");

  function lineOf(row: ChatMessage): string {
    if (row.kind === "system") return row.body;
    // A mark that does not apply leaves undefined or false, which the filter drops. A downloaded
    // photo that was edited and pinned ends in "(photo downloaded, edited, pinned)".
    const marks = [
      row.mediaState && `${row.media?.mediaKind} ${row.mediaState}`,
      row.editedAt !== undefined && "edited",
      row.reportedAt !== undefined && "reported",
      pins.some(({ msgId }) => msgId === row.msgId) && "pinned",
      ...(reactions[app.reactionKey(row)] ?? []).map(
        (each) => `${each.emoji} ${nameOf(app, each.reactorId)}`,
      ),
    ].filter((mark) => mark !== undefined && mark !== false);
    const tick = app.statusGlyph(row, chat)?.glyph ?? "";
    const text = `${nameOf(app, row.senderId)}: ${app.messagePreviewText(row)}${tick}`;
    return marks.length > 0 ? `${text} (${marks.join(", ")})` : text;
  }

  const members = chat.members?.map(({ userId, role }) => `${nameOf(app, userId)} (${role})`).sort();
  // Stays undefined without live data, and then the map line is left out.
  const sharers = live?.shares.map(
    ({ userId, snapshot }) => `${nameOf(app, userId)} ${snapshot ? `at ${snapshot.lat}` : "somewhere"}`,
  );
  return [
    `${app.chatTitleFor(id)}, ${members ? `with ${members.join(", ")}` : pictureOf(app, chat.peerUserId ?? "")}`,
    [
      `${chat.unreadCount} unread, a streak of ${chat.streak?.length ?? 0}, last "${chat.lastMessagePreview}"`,
      ...(sharers ? [`on the map: ${sharers.join(", ")}`] : []),
      ...(messages[id] ?? []).map(lineOf),
    ],
  ];
}

async function screensOf({ name, app }: Device): Promise<Line> {
  const { user, deviceRole } = app.useAuthStore.getState();
  // Returns before the refreshes, which are meant for a signed-in user.
  if (!user) return [name, ["the sign-in screen"]];
  await app.useDevicesStore.getState().refresh();
  await app.useAccountPinStore.getState().load();
  await app.useMoodPhotosStore.getState().refresh();

  const contacts = app.useContactsStore.getState();
  // An empty list joins to an empty string, which becomes "nobody".
  const namesOf = (entries: { userId: string }[]) =>
    entries
      .map(({ userId }) => nameOf(app, userId))
      .sort()
      .join(", ") || "nobody";
  const devices = app.useDevicesStore.getState().items.map(({ role }) => role);
  const calls = app.useCallHistoryStore.getState().entries;
  // The chats load side by side. Below, the default sort compares each as one string that begins
  // with its title, so the order in which they finish does not matter.
  const chats = Object.keys(app.useChatStore.getState().conversations).map((id) => chatOn(app, id));
  return [
    `${name}, on the ${deviceRole} device`,
    [
      `${user.displayName}, @${user.userName}, ${pictureOf(app, user.id)}`,
      `moods: ${app.useMoodPhotosStore.getState().photos.length}`,
      `contacts: ${namesOf(contacts.contacts)}; asked: ${namesOf([...contacts.incoming, ...contacts.outgoing])}`,
      `devices: ${devices.sort().join(", ")}`,
      `PIN: ${app.useAccountPinStore.getState().state?.type}`,
      ["calls", calls.map((each) => `${each.direction}, ${each.status}: ${each.peerDisplayName}`)],
      ...(await Promise.all(chats)).sort(),
    ],
  ];
}

/**
 * Each level adds two spaces: a heading "a" above a line "b" gives "a", then "  b".
 */
const textOf = (lines: Line[], indent = ""): string =>
  lines
    .map((line) =>
      typeof line === "string"
        ? `${indent}${line}\n`
        : `${indent}${line[0]}\n${textOf(line[1], `${indent}  `)}`,
    )
    .join("");

export async function whatIsSeenOn(devices: Device[]): Promise<string> {
  const screens: Line[] = [];
  // One after the other, so that the screens stand in the order of `devices`.
  for (const device of devices) screens.push(await screensOf(device));
  return textOf(screens).trim();
}
