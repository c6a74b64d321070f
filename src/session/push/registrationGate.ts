/** Lets one registration run at a time, and remembers what the server already has. */
export class PushRegistrationGate {
  private inFlight: Promise<void> | null = null;
  /** A reset replaces it, so a job that goes on after that notes its success where nobody looks. */
  private sent: { key?: string } = {};

  /** A caller that comes while a job runs shares that job, also after a reset. */
  run(job: (markSent: (key: string) => void) => Promise<void>): Promise<void> {
    const { sent } = this;
    const markSent = (key: string) => {
      sent.key = key;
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
    return key !== this.sent.key;
  }

  reset(): void {
    this.sent = {};
  }
}
