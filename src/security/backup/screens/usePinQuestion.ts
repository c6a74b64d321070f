import { useEffect, useRef, useState } from "react";
import type { AskPin } from "../pinEntry";
import type { BackupPinReason } from "../policy";

/** Lets a backup run ask the screen for the PIN. A run outlives the screen, whose answer is then null. */
export function usePinQuestion() {
  const [reason, setReason] = useState<BackupPinReason>();
  const question = useRef<{ isShown: boolean; answer?(pin: string | null): void }>({ isShown: true }).current;

  useEffect(() => {
    question.isShown = true;
    return () => {
      question.isShown = false;
      question.answer?.(null);
    };
  }, [question]);

  const askPin: AskPin = (asked) =>
    new Promise((resolve) => {
      if (!question.isShown) return resolve(null);
      question.answer = resolve;
      setReason(asked);
    });

  function answerPin(pin: string | null): void {
    setReason(undefined);
    question.answer?.(pin);
  }

  return { reason, askPin, answerPin };
}
