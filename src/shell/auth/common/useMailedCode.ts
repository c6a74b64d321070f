import { useState } from "react";
import { useBusyFlag, whileBusy } from "../../../uikit/forms/busyFlag";
import { useCountdown } from "../../../uikit/timers/useCountdown";

interface MailedCodeOptions {
  length: number;
  /** Seconds from now until another code may be asked for. */
  timeout: number;
  verify(code: string): Promise<unknown>;
  onFailure(error: unknown): void;
  /** The return key was pressed with digits missing. */
  onIncomplete?(): void;
}

export type MailedCode = ReturnType<typeof useMailedCode>;

/** A code as it is being typed. It is sent only whole and one at a time, and is emptied when it fails. */
export function useMailedCode({ length, timeout, verify, onFailure, onIncomplete }: MailedCodeOptions) {
  const [code, setCode] = useState("");
  const { loading, setLoading } = useBusyFlag();
  const countdown = useCountdown(timeout);

  function refuse(error: unknown): void {
    setCode("");
    onFailure(error);
  }

  async function submit(typed: string): Promise<void> {
    if (loading) return;
    if (typed.length !== length) return onIncomplete?.();
    await whileBusy(setLoading, () => verify(typed), refuse);
  }

  return { code, setCode, length, loading, submit, countdown };
}
