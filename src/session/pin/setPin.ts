import type { InputOf } from "../../wire/api";
import { untilAnswered } from "../transport/untilAnswered";
import type { accountPinApi } from "./accountPinApi";

/**
 * Once an answer was lost, the new PIN may be in force already, and the server refuses the old one, or none. With the new
 * one as the current PIN it takes the same call.
 */
export async function setPin({ set }: Pick<typeof accountPinApi, "set">, body: InputOf<"account.setPin">) {
  try {
    return await untilAnswered(() => set(body));
  } catch (refusal) {
    if (body.currentPin === body.pin) throw refusal;
    return set({ ...body, currentPin: body.pin }).catch(() => {
      throw refusal;
    });
  }
}
