import { type RefObject, useEffect } from "react";
import type { ChatMessage } from "../../chatdata/model/message";
import { mayTakeKeyboard, onEscape, onStrayTyping } from "../../platform/deskInput";
import { useIsFocused } from "../../platform/navigation";
import type { ComposerHandle } from "../composer/composerProps";

/**
 * At a desk one just types: when the chat comes to the front, when a reply or an edit begins or ends, when the
 * attachments change, and after a click on anything else. Escape does not leave a chat that holds a recording.
 */
export function useComposerKeyboard(
  composer: RefObject<ComposerHandle | null>,
  target: ChatMessage | undefined,
  attachments: readonly unknown[],
): void {
  const isInFront = useIsFocused();
  // biome-ignore lint/correctness/useExhaustiveDependencies: another target or attachment is a reason to focus again
  useEffect(() => {
    if (isInFront && mayTakeKeyboard()) composer.current?.focus();
  }, [composer, isInFront, target, attachments]);

  useEffect(() => {
    if (isInFront) return onStrayTyping(() => composer.current?.focus());
  }, [composer, isInFront]);

  useEffect(() => {
    if (isInFront) return onEscape(() => composer.current?.holdsRecording ?? false);
  }, [composer, isInFront]);
}
