import type { MethodName } from "../../src/wire/api";
import { nothing, object, queryInteger, text } from "../core/checks";
import { refuse } from "../core/refusal";
import type { Service } from "./method";

type EmptyName = "auth.refreshWebAuthorization" | "langpack.getDifference" | "langpack.getLanguages";

/** Clients ask these of every server. This one keeps nothing of their kind, and answers accordingly. */
export const emptyMethods: Service<EmptyName> = {
  // There are no sessions that live in a cookie, so none can be renewed.
  "auth.refreshWebAuthorization": {
    verb: "POST",
    access: "open",
    input: nothing,
    run: () => refuse("UNAUTHORIZED"),
  },
  "langpack.getDifference": {
    verb: "GET",
    access: "open",
    conditional: true,
    input: object({ lang: text, fromVersion: queryInteger }),
    run: () => ({ version: 0, fromVersion: 0, strings: {}, deleted: [] }),
  },
  "langpack.getLanguages": {
    verb: "GET",
    access: "open",
    conditional: true,
    input: nothing,
    run: () => [{ lang: "ru" }, { lang: "en" }],
  },
};

/** The methods of a service that its own file has to answer. */
export type Served<Methods> = Service<Exclude<keyof Methods & MethodName, EmptyName>>;
