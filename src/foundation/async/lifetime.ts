import { StayOverError } from "../errors/stayOverError";

/**
 * A time that can end while answers are still on their way, such as a stay or a period of the chat protocol. Nothing
 * is cancelled: work goes on through what it was handed at its start, and that fails from the end on. Only the
 * outermost function catches it.
 */
export class Lifetime {
  isOver = false;

  end(): void {
    this.isOver = true;
  }

  check(): void {
    if (this.isOver) throw new StayOverError();
  }

  /**
   * Waits for a result that counts only within the lifetime. Once that is over, it fails, whatever the work does. Work
   * that is given as a function does not even begin then.
   */
  async within<T>(work: Promise<T> | (() => Promise<T>)): Promise<T> {
    if (typeof work === "function") this.check();
    try {
      return await (typeof work === "function" ? work() : work);
    } finally {
      this.check();
    }
  }

  /** Gives the same functions, which do nothing but fail once this is over. One that has begun is carried out. */
  guard<Calls extends object>(calls: Calls): Calls {
    return wrapped(calls, (call) => {
      this.check();
      return call();
    });
  }

  /** The same for questions: an answer that comes too late fails as well. */
  guardAnswers<Calls extends object>(calls: Calls): Calls {
    return wrapped(calls, (call) => {
      this.check();
      return this.within(call());
    });
  }
}

function wrapped<Calls extends object>(
  calls: Calls,
  run: (call: () => Promise<unknown>) => Promise<unknown>,
): Calls {
  return new Proxy(calls, {
    get(target, name) {
      const call: unknown = Reflect.get(target, name);
      if (typeof call !== "function") return call;
      return async (...args: unknown[]) => run(() => Reflect.apply(call, target, args));
    },
  });
}
