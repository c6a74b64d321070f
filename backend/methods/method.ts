import type { AnswerOf, ApiMethods, InputOf, MethodName } from "../../src/wire/api";
import type { Backend, Caller } from "../backend";
import type { Check } from "../core/checks";

interface OpenCall {
  backend: Backend;
  /** This is the origin by which the caller reached the server; addresses in answers begin with it. */
  origin: string;
  /** This is the digest of the hardware id, which a phone sends with the calls that sign it in. */
  fingerprint?: string;
}

interface MethodFor<Name extends MethodName, Call> {
  verb: ApiMethods[Name]["verb"];
  /** Answers with an ETag, and with 304 to a caller who has that answer already. */
  conditional?: true;
  input: Check<InputOf<Name>>;
  run(call: Call, input: InputOf<Name>): AnswerOf<Name> | Promise<AnswerOf<Name>>;
}

/**
 * A method is for signed-in devices that have been let in, unless its `access` says otherwise:
 * "pending" admits a device that still waits, "open" anybody, whatever token they bring.
 */
export type Method<Name extends MethodName> =
  | ({ access: "open" } & MethodFor<Name, OpenCall>)
  | ({ access?: "pending" } & MethodFor<Name, OpenCall & Caller>);

/** The server's side of some part of `ApiMethods`. None may be missing. */
export type Service<Names extends MethodName> = { [Name in Names]: Method<Name> };
