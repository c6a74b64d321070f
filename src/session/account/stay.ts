// A stay lasts from a sign-in to the sign-out. An answer that comes later must not reach whoever signs in next, even
// if that is the same user again. So a store or a long run takes the stay before it first waits, and goes on through
// it.

export class StayOverError extends Error {
  override readonly name = "StayOverError";
  readonly code = "STAY_OVER";

  constructor() {
    super("The user who began this has signed out.");
  }
}

export interface Stay {
  /** Empty until somebody is signed in. */
  readonly userId: string;
  readonly isOver: boolean;
  /** Waits for a result that counts only within the stay. Once that is over, it fails, whatever the work does. */
  within<T>(work: Promise<T>): Promise<T>;
  /** Gives the same functions, which do nothing but fail once the stay is over. One that has begun is carried out. */
  guard<Calls extends object>(calls: Calls): Calls;
}

class KnownStay implements Stay {
  isOver = false;

  constructor(public userId: string) {}

  async within<T>(work: Promise<T>): Promise<T> {
    try {
      return await work;
    } finally {
      this.check();
    }
  }

  guard<Calls extends object>(calls: Calls): Calls {
    return new Proxy(calls, {
      get: (target, name) => {
        const call = Reflect.get(target, name);
        if (typeof call !== "function") return call;
        return async (...args: unknown[]) => {
          this.check();
          return Reflect.apply(call, target, args);
        };
      },
    });
  }

  private check(): void {
    if (this.isOver) throw new StayOverError();
  }
}

let current = new KnownStay("");

/** After a sign-out this is still the stay that has ended, so nothing that begins before the next sign-in counts. */
export const currentStay = (): Stay => current;

/** A sign-in to the account that is in already, as after a change of its phone number, goes on with the stay. */
export function beginStay(userId: string): void {
  if (current.userId === userId && !current.isOver) return;
  endStay();
  current = new KnownStay(userId);
}

/** A start that finds a session goes on with the stay in which the stores have begun to read. */
export function resumeStay(userId: string): void {
  if (current.isOver) beginStay(userId);
  else current.userId = userId;
}

export function endStay(): void {
  current.isOver = true;
}
