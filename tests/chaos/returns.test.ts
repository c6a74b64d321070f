// Anna moves back to phones that she had left, and links a tablet again, while life goes on. In the end each shows what
// a tablet of hers shows that was there all the time. A seed decides what is done, but not how the timing falls.

import { it } from "vitest";
import { soon } from "../story/clock";
import { must } from "../story/device";
import { onStoryClock, printIfFailed } from "./phones";
import { ALL, doSomething } from "./returns/deeds";
import { differences, seenOn } from "./returns/seen";
import { createWorld, type World } from "./returns/world";
import { seeds } from "./seeds";

const DEEDS = 50;
/** Only there to end a hang. */
const TIME_LIMIT_MS = 600_000;

onStoryClock();

async function expectTheSame({ phone, tablet, witness, unknowable }: World): Promise<void> {
  await soon(async () => {
    const expected = await seenOn(witness);
    const found: string[] = [];
    for (const [name, device] of Object.entries({ phone, tablet }))
      for (const difference of differences(
        expected,
        await seenOn(device),
        unknowable.get(device) ?? new Set(),
      ))
        found.push(`the ${name} shows ${difference}`);
    if (found.length > 0) throw new Error(found.join("\n"));
  }, 2000);
}

/** A new message reaches everybody in the group, and nobody else has its key. */
async function expectOnlyMembersToRead(world: World): Promise<void> {
  const { phone, boris, vera, witness, tablet } = world;
  const groups = Object.values(phone.app.useChatStore.getState().conversations);
  for (const { id, type, members = [] } of groups) {
    if (type !== "group") continue;
    const body = `who reads this in ${id}`;
    await phone.press(({ sendTextMessage }) => sendTextMessage(id, undefined, { body }));
    const { sessionId } = await phone.app.e2ee.exportCurrentGroupKey(id);
    const own = await phone.app.e2ee.devicesOf(phone.userId, { force: true });
    for (const device of [boris, vera, witness, tablet]) {
      const isMember = members.some(({ userId }) => userId === device.userId);
      const keys = () =>
        Promise.all(own.map((each) => device.app.e2ee.exportGroupKeyAt(id, each.identityKey, sessionId, 0)));
      const hasKey = async () => (await keys()).some((key) => key !== null);
      if (isMember)
        await soon(async () => must(await hasKey(), `${device.name} can read what comes in ${id}`));
      else must(!(await hasKey()), `${device.name}, who is out, has no key to what comes in ${id}`);
    }
  }
}

it.for(seeds)(
  "whoever comes back finds everything as it is (seed %i)",
  { timeout: TIME_LIMIT_MS },
  async (seed, context) => {
    const world = await createWorld(seed);
    const { story } = world;
    printIfFailed(seed, story, context);
    context.onTestFinished(() => {
      for (const device of [...world.phones, world.tablet, world.witness, world.boris, world.vera])
        device.kill();
      return world.backend.stop();
    });

    for (let deed = 0; deed < DEEDS; deed++) await doSomething(world);
    story.push("the end");
    await ALL[`Anna moves ${world.random.chance(0.7) ? "with" : "without"} the chats`]![1](world);
    if (!world.isTabletLinked) await ALL["Anna links the tablet, or takes it off"]![1](world);
    await expectTheSame(world);
    await expectOnlyMembersToRead(world);
  },
);
