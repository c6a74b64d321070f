import { type Kept, keepValue, type Place } from "../../foundation/keepValue";
import { getItem, setItem } from "../../platform/keyValueStore";
import { type AccountStorageKey, accountStorageKeyFor, readAccountScope } from "./accountScope";
import { perStay } from "./stay";

export interface AccountPlace extends Pick<Place, "name"> {
  read(accountId: string): Promise<string | null>;
  write(text: string, accountId: string): Promise<unknown>;
}

export const accountItem = (key: AccountStorageKey): AccountPlace => ({
  name: key,
  read: (accountId) => getItem(accountStorageKeyFor(key, accountId)),
  write: (text, accountId) => setItem(accountStorageKeyFor(key, accountId), text),
});

/**
 * Each stay has a value of its own. Once it is over, nothing more is read, written or shown: no late attempt reaches the
 * next account, or brings back what a wipe has removed. While nobody is signed in, nothing is stored.
 */
export function keepForAccount<Value>(
  place: AccountPlace,
  parse: (stored: unknown) => Value,
  show?: (value: Value) => void,
): () => Kept<Value> {
  return perStay((stay) => {
    let accountId: string | null;
    const ownPlace: Place = {
      name: place.name,
      async read() {
        accountId = await stay.within(readAccountScope());
        return accountId && stay.within(place.read(accountId));
      },
      write: (text) => stay.within(async () => accountId && place.write(text, accountId)),
    };
    return keepValue(ownPlace, parse, (value) => {
      if (!stay.isOver) show?.(value);
    });
  });
}
