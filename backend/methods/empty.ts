import type { MethodName } from "../../src/wire/api";
import { id, integer, nothing, object, optional, positive, queryInteger, text } from "../core/checks";
import { refuse } from "../core/refusal";
import type { Service } from "./method";

type EmptyName =
  | "account.enableExternalLogin"
  | "account.getPrimarySwitch"
  | "auth.refreshWebAuthorization"
  | "contacts.resetSaved"
  | "langpack.getDifference"
  | "langpack.getLanguages"
  | "service.getHistory"
  | "stickers.getStickerSets";

/** Clients ask these of every server. This one keeps nothing of their kind, and answers accordingly. */
export const emptyMethods: Service<EmptyName> = {
  "account.enableExternalLogin": { verb: "POST", input: object({ provider: id }), run: () => ({}) },
  "account.getPrimarySwitch": {
    verb: "GET",
    access: "pending",
    input: nothing,
    run: () => ({ type: "primarySwitchNone" }),
  },
  // There are no sessions that live in a cookie, so none can be renewed.
  "auth.refreshWebAuthorization": {
    verb: "POST",
    access: "open",
    input: nothing,
    run: () => refuse("UNAUTHORIZED"),
  },
  "contacts.resetSaved": { verb: "POST", input: nothing, run: () => ({}) },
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
  "service.getHistory": {
    verb: "POST",
    input: object({ offsetSeq: optional(integer), limit: positive }),
    run: () => ({ messages: [], startSeq: 0, lastReadSeq: 0 }),
  },
  "stickers.getStickerSets": {
    verb: "GET",
    conditional: true,
    input: object({ lang: text }),
    run: () => ({ sets: [] }),
  },
};

/** The methods of a service that its own file has to answer. */
export type Served<Methods> = Service<Exclude<keyof Methods & MethodName, EmptyName>>;
