import { useCallback, useEffect, useRef } from "react";
import { typingSender } from "../../engine/typing/typingSender";

// The sender itself keeps silent in groups and in conversations that do not exist yet.

export function signalTyping(conversationId: string, text: string): void {
  if (text.trim()) typingSender.noteActivity(conversationId, "typing");
  else typingSender.cancel(conversationId);
}

/** Gives the callback by which a recorder tells the peer that it has started or stopped. */
export function useRecordingSignal(conversationId: string, action: "recordVoice" | "recordVideoNote") {
  const stopSignal = useRef<() => void>(undefined);
  useEffect(() => () => stopSignal.current?.(), []);

  return useCallback(
    (recording: boolean) => {
      stopSignal.current?.();
      stopSignal.current = recording ? typingSender.beginSustained(conversationId, action) : undefined;
    },
    [conversationId, action],
  );
}
