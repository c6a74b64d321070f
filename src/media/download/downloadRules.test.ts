import { expect, it } from "vitest";
import type { MessageAddress } from "../../chatdata/model/message";
import { nextDownload, type Turn, type Wish } from "./downloadRules";

/**
 * "tapped a" is the file or poster of message "a", and "tapped film" is a long one; the later in the list, the later it
 * was asked for.
 */
const turns = (keys: string): Turn[] =>
  keys
    .split(", ")
    .filter(Boolean)
    .map((key, order) => {
      const [wish, address] = key.split(" ") as [Wish, MessageAddress];
      return { key, address, wish, order, isLong: address.startsWith("film") };
    });

it.each([
  ["a tap before all that comes by itself", "tapped a, shown b, arrived c", "", "tapped a"],
  ["what is on screen before what is not", "shown a, arrived b", "", "shown a"],
  ["what was asked for last before the older", "arrived a, arrived b", "", "arrived b"],
  ["a short file beside two long ones", "tapped film3, arrived a", "tapped film1, shown film2", "arrived a"],
  ["no third long one", "tapped film3", "tapped film1, tapped film2", undefined],
  ["a long one beside two short ones", "tapped film", "tapped x, arrived y", "tapped film"],
  ["nothing beside three", "tapped a", "shown x, shown y, tapped z", undefined],
  ["never a message's file beside its poster", "tapped a, arrived b", "arrived a", "arrived b"],
])("fetches %s", (_, waiting, running, next) => {
  expect(nextDownload(turns(waiting), turns(running))?.key).toBe(next);
});
