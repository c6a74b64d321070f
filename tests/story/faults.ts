import type { Failure } from "../../src/platform/internal/failures";
import type { FailCall } from "./phone";

export interface Fault {
  call: string;
  failure: Failure;
  /** Which of these calls fails: 1 is the first that the device makes. */
  nth: number;
}

const ID = /[\w=-]*[0-9a-f]{8}-[0-9a-f-]{27}[\w=-]*/g;

/** Names the same call in every run: a query by what it does to which table, the rest without ids and values. */
export function kindOf(call: string): string {
  const [place = "", verb = "", ...rest] = call.replace(ID, "*").split(" ");
  const what = rest.join(" ");
  if (place === "server") return `server ${verb.replace(/^.*\/(api|hub)\/|\?.*$/g, "")}`;
  if (place === "hub" || place === "transfer") return `${place} ${verb}`;
  if (place === "files") return `files ${verb} in ${/^\/\*\/(\w+(?:\/[a-z-]+(?=\/|$))?)/.exec(what)?.[1]}`;
  if (place === "database") {
    const table = verb === "UPDATE" ? rest[0] : /\b(?:FROM|INTO) (\w+)/.exec(what)?.[1];
    return [place, verb, table].filter(Boolean).join(" ");
  }
  return `${place} ${verb} ${rest[0] ?? "all"}`.replace(/(\.\*\.\w+)[.:].*/, "$1");
}

/** What a device asks before each of its calls: the one that the fault names fails, and all others go through. */
export function strikeOnce(
  fault: Fault | undefined,
  note: (call: string, nth: number, failure?: Failure) => void,
): FailCall {
  const made: Record<string, number> = {};
  return (each) => {
    const call = kindOf(each);
    const nth = (made[call] ?? 0) + 1;
    made[call] = nth;
    const failure = fault?.call === call && fault.nth === nth ? fault.failure : undefined;
    note(call, nth, failure);
    return failure;
  };
}
