import { expect, it } from "vitest";
import { backendForMessengers, directChat, newUser, relaunch, soon } from "../support/messengers";

const backend = backendForMessengers();

it("stops the ring of a caller whose app has restarted", async () => {
  const alice = await newUser(backend, "alice");
  const boris = await newUser(backend, "boris");
  await directChat(alice, boris);
  await backend.control("config", { callRingTimeoutSec: 600 });
  const callAtBoris = () => boris.app.useCallStore.getState().incomingCall;

  await alice.app.startOutgoingCall(boris.userId, "boris", false);
  await soon(() => expect(callAtBoris()).toMatchObject({ callerId: alice.userId }));
  await relaunch(backend, alice);
  await soon(() => expect(callAtBoris()).toBeNull());
});
