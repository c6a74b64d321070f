export type OnProgress = (fraction: number) => void;

/** What a worker can do, by name. Inputs and results must survive `postMessage`. */
export type Jobs = Record<string, (input: never, onProgress: OnProgress) => Promise<unknown>>;

export interface Order {
  id: number;
  name: string;
  input: unknown;
}

export type Outcome =
  { progress: number } | { result: unknown } | { failure: { code: string; message: string } };

export type Report = Outcome & { id: number };
