export class PeriodOverError extends Error {
  override readonly name = "PeriodOverError";
  readonly code = "PERIOD_OVER";

  constructor() {
    super("The period in which this began is over.");
  }
}

/**
 * A period of work that can end while its answers are still on their way; by then another account may be signed
 * in. Nothing is cancelled. Work goes on through what its period has handed out, which fails from the end on, and
 * only the outermost function catches that.
 */
export class Lifetime {
  private over = false;

  get isOver(): boolean {
    return this.over;
  }

  end(): void {
    this.over = true;
  }

  check(): void {
    if (this.over) throw new PeriodOverError();
  }

  /** Waits for an answer that counts only within the period. */
  async within<T>(work: Promise<T>): Promise<T> {
    try {
      return await work;
    } finally {
      this.check();
    }
  }

  /** Gives the same asynchronous functions, whose answers count only within the period. */
  guard<Calls extends object>(calls: Calls): Calls {
    return wrapped(calls, (call) => {
      this.check();
      return this.within(call());
    });
  }

  /** The same for writes: one that has begun is carried out, and whoever asked for it must learn that. */
  guardWrites<Calls extends object>(calls: Calls): Calls {
    return wrapped(calls, (call) => {
      this.check();
      return call();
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
