import { setTimer } from "../../platform/clock";

const BATCH_LINES = 50;
const BATCH_DELAY_MS = 1000;
/** Bounds the memory of a start-up that warns in a loop before the stored switch has been read. */
const MAX_HELD_LINES = 300;

/** Gathers lines into batches. Until it is opened or closed for the first time, it holds them back. */
export class LineBuffer {
  #state: "undecided" | "open" | "closed" = "undecided";
  #lines: string[] = [];
  #cancelTimer: (() => void) | undefined;

  constructor(private readonly write: (lines: string[]) => void) {}

  get isDecided(): boolean {
    return this.#state !== "undecided";
  }

  add(line: string): void {
    if (this.#state === "closed") return;
    if (this.#state === "undecided") {
      if (this.#lines.length < MAX_HELD_LINES) this.#lines.push(line);
      return;
    }
    this.#lines.push(line);
    if (this.#lines.length >= BATCH_LINES) this.flush();
    else this.#cancelTimer ??= setTimer(() => this.flush(), BATCH_DELAY_MS);
  }

  flush(): void {
    if (this.#state !== "open") return;
    const lines = this.#take();
    if (lines.length > 0) this.write(lines);
  }

  /** Writes what was held back. */
  open(): void {
    this.#state = "open";
    this.flush();
  }

  /** Drops what is waiting. */
  close(): void {
    this.#state = "closed";
    this.#take();
  }

  #take(): string[] {
    this.#cancelTimer?.();
    this.#cancelTimer = undefined;
    return this.#lines.splice(0);
  }
}
