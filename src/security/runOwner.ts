import { myUserId } from "../session/account/myUserId";

export class RunOwnerGoneError extends Error {
  override readonly name = "RunOwnerGoneError";
  readonly code = "RUN_OWNER_GONE";

  constructor() {
    super("The user who started this run is no longer signed in.");
  }
}

/**
 * The database and the server's session are always those of whoever is signed in, and a long run can outlast
 * its user. So a run reaches them only through this guard, whose calls fail once that user has gone.
 */
export function ownedBy<Calls extends object>(userId: string, calls: Calls): Calls {
  return new Proxy(calls, {
    get(target, name) {
      const call = Reflect.get(target, name);
      if (typeof call !== "function") return call;
      return async (...args: unknown[]) => {
        if (myUserId() !== userId) throw new RunOwnerGoneError();
        return Reflect.apply(call, target, args);
      };
    },
  });
}
