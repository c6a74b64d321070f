/** Lets one registration run at a time, and remembers what the server already has. */
export class PushRegistrationGate {
  private inFlight: Promise<void> | null = null;
  private lastSentKey: string | null = null;
  private generation = 0;

  /** A caller that comes while a job runs shares that job, also after a reset. */
  run(job: (markSent: (key: string) => void) => Promise<void>): Promise<void> {
    const { generation } = this;
    const markSent = (key: string) => {
      if (generation === this.generation) this.lastSentKey = key;
    };
    this.inFlight ??= job(markSent).finally(() => {
      this.inFlight = null;
    });
    return this.inFlight;
  }

  /** Resolves when the job that runs now has ended, however it ends. */
  async whenIdle(): Promise<void> {
    await Promise.allSettled([this.inFlight]);
  }

  shouldSend(key: string): boolean {
    return key !== this.lastSentKey;
  }

  /** A running job goes on, but its success no longer counts. */
  reset(): void {
    this.lastSentKey = null;
    this.generation += 1;
  }
}
