interface OlmObject {
  free(): void;
}

interface Picklable extends OlmObject {
  unpickle(key: string, pickle: string): void;
}

/**
 * libolm's objects lie in its own memory, which no garbage collector visits: each lives for one step. Only the sessions
 * of direct messages are held for longer.
 */
export function withNew<T extends OlmObject, Result>(Kind: new () => T, step: (object: T) => Result): Result {
  const object = new Kind();
  try {
    return step(object);
  } finally {
    object.free();
  }
}

export function withUnpickled<T extends Picklable, Result>(
  Kind: new () => T,
  pickleKey: string,
  pickle: string,
  step: (object: T) => Result,
): Result {
  return withNew(Kind, (object) => {
    object.unpickle(pickleKey, pickle);
    return step(object);
  });
}
