// A stay lasts from a sign-in to the sign-out. What one account has asked for must not reach whoever signs in next, even
// if that is the same user again. The answers to API calls see to that by themselves (`apiTransport`). All other work
// that waits takes the stay before it does, and goes on through it.

import { Lifetime } from "../../foundation/async/lifetime";
import { createRetries } from "../../foundation/async/retries";
import { singleFlight } from "../../foundation/async/singleFlight";
import { isRefusal } from "../../foundation/errors/errorBody";
import { errorMessageOf } from "../../foundation/errors/errorMessage";

export interface Stay {
  /** Empty until somebody is signed in. */
  readonly userId: string;
  readonly isOver: boolean;
  /**
   * Waits for a result that counts only within the stay. Once that is over, it fails, whatever the work does. Work that
   * is given as a function does not even begin then.
   */
  within<T>(work: Promise<T> | (() => Promise<T>)): Promise<T>;
  /** Gives the same functions, which do nothing but fail once the stay is over. One that has begun is carried out. */
  guard<Calls extends object>(calls: Calls): Calls;
}

class MutableStay extends Lifetime implements Stay {
  constructor(public userId: string) {
    super();
  }
}

let current = new MutableStay("");

/** After a sign-out this is still the stay that has ended, so nothing that begins before the next sign-in counts. */
export const currentStay = (): Stay => current;

/** A sign-in to the account that is in already, as after a change of its phone number, goes on with the stay. */
export function beginStay(userId: string): void {
  if (current.userId === userId && !current.isOver) return;
  current.end();
  current = new MutableStay(userId);
}

const signOutListeners: (() => void)[] = [];

/** For stores, which exist as long as the app runs. */
export const onSignOut = (listener: () => void) => void signOutListeners.push(listener);

export function endStay(): void {
  current.end();
  for (const listener of signOutListeners) listener();
}

/** A start that finds a session goes on with the stay in which the stores have begun to read. */
export function resumeStay(userId: string): void {
  if (current.isOver) beginStay(userId);
  else current.userId = userId;
}

/** What a module keeps for one stay only. Each begins with a new state. */
export function perStay<State>(newState: (stay: Stay) => State): () => State {
  let held: { stay: Stay; state: State } | undefined;
  return () => {
    if (held?.stay !== current) held = { stay: current, state: newState(current) };
    return held.state;
  };
}

/** Callers within one stay share a run that is under way. */
export function oneRunPerStay<T>(run: (stay: Stay) => Promise<T>): () => Promise<T> {
  const sharedRun = perStay((stay) => singleFlight(() => run(stay)));
  return () => sharedRun()();
}

const retriesOfStay = perStay(createRetries);

/**
 * For what the app has to know of the account. After a failure it is read again until it is known, the server has refused
 * it, or the stay is over.
 */
export function readUntilKnown(read: () => Promise<unknown>, warning: string): () => Promise<void> {
  return async function attempt() {
    const stay = currentStay();
    const retries = retriesOfStay();
    try {
      await stay.within(read);
      retries.forget(warning);
    } catch (error) {
      if (stay.isOver) return;
      console.warn(warning, errorMessageOf(error));
      if (!isRefusal(error)) retries.later(warning, () => void attempt());
    }
  };
}
