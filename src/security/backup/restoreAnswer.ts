import { now } from "../../platform/clock";
import { currentStay } from "../../session/account/stay";
import { giveUpLostHistory } from "../transfer/untilTaken";
import { closeQuestion } from "./restoreQuestion";

/** Whoever has answered needs not hear any more of moved chats that cannot arrive. */
export async function resolveRestore(choice: "restored" | "freshStart"): Promise<void> {
  const stay = currentStay();
  await closeQuestion(stay, choice === "freshStart" ? now() : null);
  await giveUpLostHistory(stay);
}
