import { isUndecryptablePlaceholder } from "../../src/chatdata/model/message";
import type { UpdateOf } from "../../src/wire/updates";
import { faultOfAttachment } from "./attachments";
import type { Person, World } from "./world";

/** The server's own account of the group. */
export type GroupFacts = Awaited<ReturnType<typeof readGroupFacts>>;

export async function readGroupFacts({ people: [admin], group }: World) {
  const { apiTransport } = admin.phone.app;
  const { data } = await apiTransport.get("/api/chat.getConversation", { params: { id: group } });
  const changes: UpdateOf<"updateChatParticipants" | "updateChatTitle">[] = [];
  for (let pts = "1"; ; ) {
    const { data: page } = await apiTransport.get("/api/updates.getDifference", {
      params: { pts, limit: 100 },
    });
    if (page.type !== "updates.difference") return { ...data, changes };
    for (const update of page.updates) {
      if (update.type === "updateChatParticipants" || update.type === "updateChatTitle") changes.push(update);
    }
    pts = page.state.pts;
  }
}

/** A removal can share its time with the message before it. */
function wasMemberAt({ changes }: GroupFacts, userId: string, time: number): boolean {
  const last = changes
    .filter((change) => change.type === "updateChatParticipants")
    .findLast((change) => change.userId === userId && Date.parse(change.date) < time);
  return last?.action.type !== "deleted";
}

/** Lists what is wrong with one phone's copy of a chat, in which its user has been `since` that time. */
async function faultsOfChat(world: World, facts: GroupFacts, { phone }: Person, chat: string, since: number) {
  const faults: string[] = [];
  const rows = await phone.messages(chat);
  for (const row of rows) {
    const wasSent = row.serverId !== undefined;
    if (isUndecryptablePlaceholder(row)) faults.push(`cannot read the message of ${row.sentAt}`);
    else if (world.written.get(row.msgId)?.chat !== chat)
      faults.push(`has "${row.body}", which is not of this chat`);
    if (wasSent && chat === world.group && !wasMemberAt(facts, phone.userId, row.sentAt))
      faults.push(`has "${row.body}", which was written while they were out`);
  }

  const owed = [...world.written.values()].filter((each) => each.chat === chat && (each.sentAt ?? 0) > since);
  for (const message of owed) {
    const { msgId, text, doubtful, versions, author, isMedia } = message;
    const [row, ...doubles] = rows.filter((each) => each.msgId === msgId);
    if (doubles.length > 0) faults.push(`has ${author.name}'s "${text}" more than once`);
    if (row === undefined || ![text, ...doubtful].includes(row.body))
      faults.push(`has ${JSON.stringify(row?.body)} for ${author.name}'s ${JSON.stringify(versions)}`);
    // A deletion takes the file from the server, even one that its author saw fail.
    if (row && isMedia && text && doubtful.length === 0)
      faults.push(...(await faultOfAttachment(phone, row)));
  }

  // The media queue sends in its own time, and repeats by itself.
  const sentOnce = owed.filter(({ wasRetried, isMedia }) => !wasRetried && !isMedia);
  const shown = rows.flatMap(({ msgId }) => sentOnce.find((each) => each.msgId === msgId) ?? []);
  const isAscending = (numbers: number[]) => numbers.every((each, at) => at === 0 || numbers[at - 1]! < each);
  const keepsOrderOf = (author: Person) =>
    isAscending(shown.filter((each) => each.author === author).map((each) => sentOnce.indexOf(each)));
  if (!isAscending(shown.map(({ sentAt }) => sentAt!)) || !world.people.every(keepsOrderOf))
    faults.push(`has them in the order ${shown.map(({ text }) => text)}`);
  return faults;
}

async function faultsOfGroup(world: World, facts: GroupFacts, person: Person): Promise<string[]> {
  const { group, people } = world;
  const { phone } = person;
  const stored = phone.conversation(group);
  const place = facts.participants.find(({ userId }) => userId === phone.userId);
  if (!place) {
    // A message that was typed at the very moment of the removal stays behind as failed, in no chat.
    const hasRows = (await phone.messages(group)).some(({ serverId }) => serverId);
    return stored || hasRows ? ["is out, but still has the group"] : [];
  }

  const faults = await faultsOfChat(world, facts, person, group, Date.parse(place.joinedAt));
  const idsOf = (members: { userId: string }[] = []) => String(members.map(({ userId }) => userId).sort());
  if (stored?.title !== facts.title) faults.push(`has the title ${stored?.title}, not ${facts.title}`);
  if (idsOf(stored?.members) !== idsOf(facts.participants)) faults.push("has other members than the server");
  const rows = await phone.app.chatDbLazy.getRecentMessages(group, 100_000);
  // The line about a member's new phone tells of no change.
  const lines = rows.filter(({ kind, msgId }) => kind === "system" && !msgId.startsWith("peer-security:"));
  if (person === people[0] && lines.length !== facts.changes.length)
    faults.push(`has ${lines.length} lines for ${facts.changes.length} changes`);
  return faults;
}

/** An edit that its author could not repeat may or may not have gone out, but it is the same for everybody. */
async function disagreements({ people, written, group }: World, facts: GroupFacts): Promise<string[]> {
  const faults: string[] = [];
  for (const { msgId, text, doubtful, sentAt = 0 } of written.values()) {
    if (doubtful.length === 0) continue;
    const readers = people.filter(({ phone }) =>
      facts.participants.some(
        ({ userId, joinedAt }) => userId === phone.userId && Date.parse(joinedAt) < sentAt,
      ),
    );
    const rows = (await Promise.all(readers.map(({ phone }) => phone.messages(group)))).flat();
    const bodies = new Set(rows.filter((row) => row.msgId === msgId).map(({ body }) => body));
    if (bodies.size > 1) faults.push(`phones disagree on "${text}": ${[...bodies]}`);
  }
  return faults;
}

/** Everything that is lost, doubled, unreadable, misplaced or out of date, on any phone. */
export async function findFaults(world: World, facts: GroupFacts): Promise<string[]> {
  const faults = await disagreements(world, facts);
  for (const person of world.people) {
    const queue = Object.values(person.phone.app.useSendQueueStore.getState().items);
    for (const { phase } of queue)
      if (phase !== "failed") faults.push(`${person.name} has media in the phase "${phase}"`);
    for (const chat of person.chats) {
      const isGroup = chat === world.group;
      const found = await (isGroup
        ? faultsOfGroup(world, facts, person)
        : faultsOfChat(world, facts, person, chat, 0));
      faults.push(...found.map((fault) => `${person.name} ${fault} (${isGroup ? "group" : "direct"})`));
    }
  }
  return faults;
}
