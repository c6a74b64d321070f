import { AsyncLocalStorage } from "node:async_hooks";
import { startTestBackend, type TestBackend, USERS_GUARDS } from "../support/backend";
import { directChat, groupChat, linkDevice, type Messenger, newUser } from "../support/messengers";
import { type SeededRandom, seededRandom } from "../support/seededRandom";
import type { BundledBackend, ServerProcess } from "../support/serverProcess";

/** What the test knows of a message, from its author's side alone. */
export interface Written {
  author: Person;
  chat: string;
  msgId: string;
  /** The server's time for it, once its author has seen it as sent. */
  sentAt?: number;
  /** A first copy may have gone out earlier, so its place can differ from phone to phone. */
  wasRetried?: true;
  /** What the author last saw succeed; empty after a deletion. */
  text: string;
  /** Edits and deletions since then that failed or were cut off, and may have gone out all the same. */
  doubtful: string[];
  /** Every text that it has had or was to get, oldest first. */
  versions: string[];
  isMedia: boolean;
}

/** A user at one device. Who has a tablet too is here twice, and uses both at once. */
export interface Person {
  name: string;
  phone: Messenger;
  chats: string[];
  /** The user does one thing at a time. A kill of the phone ends it. */
  busy?: Promise<unknown>;
  giveUp?(): void;
  /** A phone has one fault at a time. */
  isAfflicted?: boolean;
  /** How many messages the new phone has taken over from the old one. */
  movedMessages?: number;
}

export interface World {
  random: SeededRandom;
  backend: TestBackend;
  killServer(): Promise<void>;
  isServerDown?: boolean;
  /** The first is the group's admin, and stays in it. */
  people: [Person, ...Person[]];
  /** Those whom the admin removes and adds, each at their phone. */
  members: Person[];
  tablet: Person;
  group: string;
  /** By message id, in the order of writing. */
  written: Map<string, Written>;
  /** What was done and what went wrong, for the report of a failure. */
  story: string[];
}

/** Phones share the console, so a warning is traced to its phone by the work that it comes from. */
const listener = new AsyncLocalStorage<(line: string) => void>();

export const onPhoneOf = <Result>(story: string[], name: string, work: () => Result): Result =>
  listener.run((line) => story.push(`      ${name}: ${line}`), work);

/** Stands in for `console.warn`, and writes into the story of the phone that warns. */
export const tellWarning = (...parts: unknown[]) => listener.getStore()?.(parts.map(String).join(" "));

/** Follows what the phone's screen would be told of its user's own messages. */
export function watchSends({ written }: World, author: Person): void {
  const { chatStoreSink: sink } = author.phone.app;
  const { outgoingAppended, statusChanged } = sink;
  sink.outgoingAppended = (message) => {
    const { conversationId: chat, msgId, body: text, kind } = message;
    written.set(msgId, {
      author,
      chat,
      msgId,
      text,
      doubtful: [],
      versions: [text],
      isMedia: kind === "media",
    });
    outgoingAppended(message);
  };
  sink.statusChanged = (change, sent, patch) => {
    if (change.status === "sent") written.get(change.msgId)!.sentAt = change.sentAt;
    statusChanged(change, sent, patch);
  };
}

/** Four people, one with a tablet, in a group and three direct chats, around a server in a process of its own. */
export async function createWorld(bundle: BundledBackend, seed: number): Promise<World> {
  let server: ServerProcess;
  const backend = await startTestBackend({ guards: USERS_GUARDS }, async (options) => {
    server = await bundle.start(options);
    return server;
  });
  const story: string[] = [];
  const meet = async (name: string): Promise<Person> => ({
    name,
    phone: await onPhoneOf(story, name, () => newUser(backend, name)),
    chats: [],
  });
  const [anna, boris, vera, gleb] = await Promise.all([
    meet("annushka"),
    meet("borislav"),
    meet("veronika"),
    meet("glebushka"),
  ]);
  const name = "borislav's tablet";
  const tablet = {
    name,
    phone: await onPhoneOf(story, name, () => linkDevice(backend, boris.phone)),
    chats: [],
  };
  const people: World["people"] = [anna, boris, vera, gleb, tablet];

  const group = await groupChat(anna.phone, boris.phone, vera.phone, gleb.phone);
  await boris.phone.app.resolveDirectConversation(anna.phone.userId);
  const chats: [string, Person[]][] = [
    [group, people],
    [await anna.phone.app.resolveDirectConversation(boris.phone.userId), [anna, boris, tablet]],
    [await directChat(boris.phone, vera.phone), [boris, tablet, vera]],
    [await directChat(vera.phone, gleb.phone), [vera, gleb]],
  ];
  for (const [chat, members] of chats) for (const member of members) member.chats.push(chat);
  for (const { phone } of [anna, vera]) await tablet.phone.app.resolveDirectConversation(phone.userId);

  const killServer = () => server.kill();
  const world: World = {
    random: seededRandom(seed),
    backend,
    killServer,
    people,
    members: [boris, vera, gleb],
    tablet,
    group,
    written: new Map(),
    story,
  };
  for (const person of people) watchSends(world, person);
  // However long the server is down, there is something to take to a new phone.
  for (const [chat, [author]] of chats) await author!.phone.write(chat, "hello");
  return world;
}
