import { useEffect, useEffectEvent, useLayoutEffect, useMemo, useRef, useState } from "react";
import { ensureUsers } from "../../../chatdata/directory/userLookup";
import {
  collapseMentionMarkup,
  type DraftMention,
  expandDraftMentions,
} from "../../../rendering/mentions/draftMentions";
import {
  activeMentionQuery,
  filterMentionCandidates,
  insertMention,
  type MentionCandidate,
} from "../../../rendering/mentions/mentionCandidates";
import type { ChatInputPanelProps } from "../composerProps";
import type { Draft } from "./useDraft";

/** In the draft a mention is only "@" and a label; whom each label means is remembered here. */
export function useMentions(
  draft: Draft,
  {
    mentionCandidates: candidates,
    editTarget,
    onPutAway,
  }: Pick<ChatInputPanelProps, "mentionCandidates" | "editTarget" | "onPutAway">,
) {
  const placed = useRef<DraftMention[]>([]);

  // Mentions arrive as links with a message to edit, a draft given back, or a paste.
  const collapseLinks = useEffectEvent((text: string) => {
    // After an edit, the text that it has interrupted comes back with its labels.
    if (text === "" && !editTarget) placed.current = [];
    const collapsed = collapseMentionMarkup(text, draft.latest().selection.start);
    if (!collapsed) return;
    placed.current.push(...collapsed.mentions);
    draft.editAndMoveCaret(collapsed);
  });
  // biome-ignore lint/correctness/useExhaustiveDependencies: the end of an edit may leave the text empty as it was
  useLayoutEffect(() => collapseLinks(draft.text), [draft.text, editTarget]);

  const expandedDraft = () => expandDraftMentions(draft.latest().text, placed.current);
  const putAway = useEffectEvent(() => {
    if (placed.current.length > 0) onPutAway?.(expandedDraft());
  });
  useEffect(() => () => putAway(), []);

  const active = candidates?.length ? activeMentionQuery(draft.text, draft.selection.start) : null;
  const query = active?.query;
  const suggestions = useMemo(
    () => (candidates && query !== undefined ? filterMentionCandidates(candidates, query) : []),
    [candidates, query],
  );

  // Typing on chooses anew. A list whose names are still coming in keeps the choice.
  const [choice, setChoice] = useState({ text: "", userId: "" });
  const isChosen = ({ userId }: MentionCandidate) => choice.text === draft.text && choice.userId === userId;
  const chosenIndex = Math.max(0, suggestions.findIndex(isChosen));

  function moveChoice(step: 1 | -1): void {
    const next = suggestions.at((chosenIndex + step) % suggestions.length);
    if (next) setChoice({ text: draft.text, userId: next.userId });
  }

  const isQuerying = active !== null;
  useEffect(() => {
    if (isQuerying && candidates) ensureUsers(candidates.map(({ userId }) => userId));
  }, [isQuerying, candidates]);

  const [isListExpanded, setListExpanded] = useState(false);
  if (isListExpanded && !isQuerying) setListExpanded(false);

  function pick(candidate: MentionCandidate): void {
    if (!active) return;
    const inserted = insertMention(draft.text, active, candidate);
    placed.current.push(inserted.mention);
    draft.editAndMoveCaret(inserted);
  }

  return {
    suggestions,
    /** The suggestion that the Enter key picks. */
    chosenIndex,
    moveChoice,
    isListExpanded,
    expandList: () => setListExpanded(true),
    pick,
    expandedDraft,
  };
}
