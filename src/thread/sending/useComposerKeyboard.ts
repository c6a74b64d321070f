import { type RefObject, useEffect } from "react";
import type { ChatMessage } from "../../chatdata/model/message";
import { mayTakeKeyboard } from "../../platform/deskInput";
import { useIsFocused } from "../../platform/navigation";
import type { ComposerHandle } from "../composer/composerProps";

/** At a desk one just types: when the chat comes to the front, and when a reply or an edit begins or ends. */
export function useComposerFocus(composer: RefObject<ComposerHandle | null>, target?: ChatMessage): void {
  const isInFront = useIsFocused();
  // biome-ignore lint/correctness/useExhaustiveDependencies: another target is a reason to focus again
  useEffect(() => {
    if (isInFront && mayTakeKeyboard()) composer.current?.focus();
  }, [composer, isInFront, target]);
}
