/*
 * Links Anna's tablet to her phone, and unlinks it from either side. world.onTablet tells whether
 * she has one and also what it must hold, so it is set once the link stands and cleared once the
 * tablet is signed out.
 */
import { linkTablet, signOut } from "../../story/deeds";
import { must } from "../../story/device";
import { roleOn } from "./phones";
import { hasAll, messagesOn, sooner, type World } from "./world";

export async function linksTablet(world: World): Promise<void> {
  const { tablet, phone, story } = world;
  if (world.onTablet) return;
  await tablet.start();
  if (roleOn(tablet) !== "signed out") await signOut(tablet);
  const sent = await messagesOn(phone);
  await linkTablet(tablet, phone).then(
    async () => {
      // Set before the wait, so that messages learned meanwhile join the same set and are awaited
      // too.
      world.onTablet = sent;
      await sooner(world, tablet, () => hasAll(tablet, sent));
    },
    (error) => story.push(`  she gives up: ${error}`),
  );
}

export async function unlinksTablet(world: World): Promise<void> {
  const { tablet, phone, random } = world;
  if (!world.onTablet) return;
  const deviceId = await tablet.unseen((app) => app.getOrCreateDeviceId());
  if (random.chance(0.5)) await signOut(tablet);
  else await phone.press(({ devicesApi }) => devicesApi.remove(deviceId));
  await sooner(world, tablet, () => must(roleOn(tablet) === "signed out", "the tablet is signed out"));
  world.onTablet = undefined;
}
