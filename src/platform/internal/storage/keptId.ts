import { uuid } from "../../random";
import { recordStore } from "./recordStore";

const ids = recordStore<string>("ids");

/** A random id that the phone keeps until it is dropped. Callers that come at once get the same one. */
export function keptId(name: string) {
  let known: Promise<string> | undefined;

  async function readOrMake(): Promise<string> {
    const [stored] = await ids.get([name]);
    if (stored !== undefined) return stored;
    const made = uuid();
    await ids.set([[name, made]]);
    return made;
  }

  return {
    get(): Promise<string> {
      known ??= readOrMake().finally(() => {
        known = undefined;
      });
      return known;
    },
    set: (id: string) => ids.set([[name, id]]),
    drop: () => ids.remove([name]),
  };
}
