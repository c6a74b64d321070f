import type { Failure } from "../../src/platform/internal/failures";
import type { FailCall } from "./phone";

export interface Fault {
  call: string;
  failure: Failure;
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

/** What a device asks before each of its calls: the first that a fault names fails, and all others go through. */
export function strikeOnce(
  faults: readonly Fault[],
  note: (call: string, failure?: Failure) => void,
): FailCall {
  const due = new Set(faults);
  return (each) => {
    const call = kindOf(each);
    const fault = [...due].find((candidate) => candidate.call === call);
    if (fault) due.delete(fault);
    note(call, fault?.failure);
    return fault?.failure;
  };
}
