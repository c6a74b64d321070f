export type OnProgress = (fraction: number) => void;

/** What a worker can do, by name. Inputs and results must survive `postMessage`. A job may ignore its signal. */
export type Jobs = Record<
  string,
  (input: never, onProgress: OnProgress, signal: AbortSignal) => Promise<unknown>
>;

export type Order = { id: number; name: string; input: unknown } | { id: number; cancelled: true };

export type Outcome =
  { progress: number } | { result: unknown } | { failure: { code: string; message: string } };

/** The first report says that the script has come. */
export type Report = (Outcome & { id: number }) | { ready: true };
