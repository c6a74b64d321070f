/** One of the app's own native modules, looked up at the moment of use. Null: this device lacks it. */
export interface NativeModule<T> {
  get(): T | null;
}

export class PlatformError extends Error {
  override readonly name = "PlatformError";

  constructor(
    readonly code: string,
    message: string = code,
  ) {
    super(message);
  }
}
