import { setTimeout as sleep } from "node:timers/promises";
import { isUndecryptablePlaceholder } from "../../src/chatdata/model/message";
import { handOverAccount, soon } from "../support/messengers";
import { onPhoneOf, type Person, type World, watchSends } from "./world";

async function shownTexts({ phone, chats }: Person): Promise<Map<string, string>> {
  const rows = (await Promise.all(chats.map(phone.messages))).flat();
  const readable = rows.filter((row) => row.serverId && !isUndecryptablePlaceholder(row));
  return new Map(readable.map(({ msgId, body }) => [msgId, body]));
}

/** The others write on meanwhile, and the server fails as before. Only the two phones are spared. */
export async function moveToNewPhone(world: World, person: Person): Promise<void> {
  const { story, backend } = world;
  while (person.isAfflicted) await sleep(5);
  person.isAfflicted = true;
  while (person.busy !== undefined) await person.busy;

  story.push(`${person.name} moves to a new phone`);
  person.busy = onPhoneOf(story, person.name, async () => {
    const held = await shownTexts(person);
    person.phone = await handOverAccount(backend, person.phone);
    const hasKeysAt = Date.now();
    story.push(`${person.name} has keys on the new phone`);
    watchSends(world, person);
    const { app, userId } = person.phone;
    await soon(() => app.takeTransferIfAny(userId));
    story.push(`${person.name} has the history there`);
    Object.assign(person, {
      move: { held, hasKeysAt, hasHistoryAt: Date.now() },
      busy: undefined,
      isAfflicted: false,
    });
  });
  await person.busy;
}
