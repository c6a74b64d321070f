import type { MethodName } from "../../src/wire/api";
import { nothing, object, oneOf, queryInteger, text } from "../core/checks";
import { refuse } from "../core/refusal";
import { randomToken } from "../core/secrets";
import { DAY_MS, iso } from "../core/time";
import type { Service } from "./method";

const RESOURCE_TOKEN_LIFE_MS = 7 * DAY_MS;

type EmptyName =
  | "account.getResourceToken"
  | "auth.refreshWebAuthorization"
  | "langpack.getDifference"
  | "langpack.getLanguages";

/** Clients ask these of every server. This one keeps nothing of their kind, and answers accordingly. */
export const emptyMethods: Service<EmptyName> = {
  "account.getResourceToken": {
    verb: "GET",
    input: object({ scope: oneOf("tiles") }),
    run: ({ backend }) => ({ token: randomToken(), expiresAt: iso(backend.now() + RESOURCE_TOKEN_LIFE_MS) }),
  },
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
