/*
 * Gathers in one object what the pieces of a conversation's screen need: facts derived from its
 * meta, the relation with the peer, and two stores made for this mount. The meta is first sorted
 * into group, draft or existing direct chat, and the peer's state is looked up for the last of
 * these alone. From that follow the composer's state and the block, which together decide whether
 * anything may be sent.
 */
import { useEffect, useState } from "react";
import { draftPeerOf } from "../../chatdata/conversations/draftConversation";
import { selectDirectoryEntry } from "../../chatdata/directory/directoryEntry";
import { useUserDirectoryStore } from "../../chatdata/directory/userDirectoryStore";
import type { ConversationMeta } from "../../chatdata/model/conversation";
import { type PeerRelation, usePeerRelation } from "../../chats/actions/relation/usePeerRelation";
import { knownName } from "../../chats/contacts/displayNames";
import { usePersonLookup } from "../../chats/contacts/personLookup";
import { type AuthorName, useAuthorName } from "../../chats/contacts/useAuthorName";
import { useRouteParams } from "../../routes/routes";
import { useAuthStore } from "../../session/account/authStore";
import { discardAttachments } from "../attachments/editAttachments";
import { type ComposerBlock, composerBlock } from "../composer/bars/composerBlock";
import { createOverlayStore, type OverlayStore } from "../frame/overlayStore";
import { createDraftStore, type DraftStore } from "../sending/draftStore";
import { type DirectComposerState, directComposerState, isReadOnlyThread } from "./directComposerState";

/** What every piece of the screen knows of the conversation, and the two stores that they share. */
export interface Thread {
  meta: ConversationMeta;
  title: string;
  isGroup: boolean;
  /** A direct chat that does not exist yet. */
  isDraft: boolean;
  peerDeleted: boolean;
  relation: PeerRelation;
  composerState: DirectComposerState;
  block: ComposerBlock | null;
  /** Nothing may be sent, whatever the reason. */
  readOnly: boolean;
  authorName: AuthorName;
  draft: DraftStore;
  overlays: OverlayStore;
}

export function useThread(meta: ConversationMeta): Thread {
  const title = useTitle(meta);
  const isGroup = meta.type === "group";
  const isDraft = draftPeerOf(meta.id) !== null;
  // Stays undefined for a group and for a draft, so neither is ever gated or counted as having a
  // deleted peer.
  const peer = meta.type === "direct" && !isDraft ? meta.peerUserId : undefined;
  const gated = Boolean(peer && meta.readOnly);
  const peerDeleted = useUserDirectoryStore((state) =>
    Boolean(selectDirectoryEntry(state.byId, peer)?.isDeleted),
  );
  // A hook cannot be skipped, so it runs for groups and drafts too, with false as its second
  // argument. The same holds for a peer whose account is deleted.
  const relation = usePeerRelation(peer ?? "", gated && !peerDeleted);
  const calmDowns = useAuthStore((state) => state.user?.calmDowns);
  const authorName = useAuthorName(meta.id, title);
  // React calls the creator for the first render and keeps its result, so the store outlives a
  // change of meta, such as a draft that becomes a real chat.
  const [draft] = useState(createDraftStore);
  // The store never changes while the screen is mounted, so the attachments are discarded when it
  // unmounts and not before.
  useEffect(() => () => void discardAttachments(draft), [draft]);
  const [overlays] = useState(createOverlayStore);

  const composerState = directComposerState(gated, relation.state.relation, peerDeleted);
  const block = composerBlock(meta, calmDowns);
  return {
    meta,
    title,
    isGroup,
    isDraft,
    peerDeleted,
    relation,
    composerState,
    block,
    readOnly: isReadOnlyThread(composerState) || block !== null,
    authorName,
    draft,
    overlays,
  };
}

/** The title follows the renaming of a group or of the peer. While neither has a name, the opener's is shown. */
function useTitle({ type, title, peerUserId }: ConversationMeta): string {
  // An empty name counts as none here, because the choice below is made with || and not with ??.
  const openedAs = useRouteParams<"ChatThread">().title;
  const personOf = usePersonLookup();
  return (type === "group" ? title : knownName(personOf(peerUserId))) || openedAs;
}
