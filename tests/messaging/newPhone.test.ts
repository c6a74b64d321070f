import { it } from "vitest";
import {
  backendForMessengers,
  directChat,
  expectBodies,
  handOverAccount,
  newUser,
} from "../support/messengers";

const backend = backendForMessengers();

it("a message that is deleted while the new phone waits for its history does not come back with it", async () => {
  const [anna, boris] = [await newUser(backend, "annabel"), await newUser(backend, "boris")];
  const chat = await directChat(anna, boris);
  for (const body of ["stays", "regretted"]) await anna.write(chat, body);
  await expectBodies(chat, ["stays", "regretted"], boris);

  const newPhone = await handOverAccount(backend, boris);
  await anna.deleteForAll(chat, "regretted");
  await anna.write(chat, "after");
  await expectBodies(chat, ["after"], newPhone);
  await newPhone.app.takeTransferIfAny(boris.userId);

  await expectBodies(chat, ["stays", "", "after"], newPhone);
});
