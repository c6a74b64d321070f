/*
 * Shows the card of the user named in the route. The profile and the relation are loaded
 * separately; resolveUserCardActions turns the relation into offers, which the header, the contact
 * state and the block row then draw. Every relation action goes through one run function, so
 * failures are reported in one way. Until there is a profile the screen is a spinner, and for a
 * deleted account a single line of text.
 */
import { startOutgoingCall } from "../../calls/oneToOne/startOutgoingCall";
import { useChatStore } from "../../chatdata/chatData";
import { findDirectConversation } from "../../chatdata/conversations/findDirectConversation";
import { alertingFailure } from "../../foundation/errors/alertFailure";
import { t } from "../../foundation/i18n/translate";
import { fontSize, makeStyles, spacing, useTheme } from "../../foundation/theme";
import { ActivityIndicator, ScrollView, Text, View } from "../../foundation/trackedToolkit";
import { SharedMediaSection } from "../../rendering/sharedMedia/SharedMediaSection";
import { useMainNavigation, useRouteParams } from "../../routes/routes";
import { useMyUserId } from "../../session/account/myUserId";
import { IconPencil, IconTile, InfoRow, Panel } from "../../uikit/UiKit";
import { openDirectChat } from "../actions/directChats";
import type { RelationAction } from "../actions/relation/peerRelationModel";
import { type PeerRelation, usePeerRelation } from "../actions/relation/usePeerRelation";
import { ChatSettings } from "./ChatSettings";
import { ProfileHeader } from "./ProfileHeader";
import { BlockRow, ContactState, ReportRow } from "./relationBlocks";
import { returningToChat } from "./returningToChat";
import { type Profile, useProfile } from "./useProfile";
import { resolveUserCardActions } from "./userCardActions";

export function UserCardScreen() {
  const { colors } = useTheme();
  const styles = useStyles();
  const { userId } = useRouteParams<"UserCard">();
  const isSelf = useMyUserId() === userId;
  const profile = useProfile(userId);
  // The hook is called for the user's own card too, as hooks must run on each render; the flag
  // keeps it from asking for a relation to oneself.
  const relation = usePeerRelation(userId, !isSelf);

  // An undefined profile means that it is still being loaded, not that the user is missing, hence
  // the spinner below.
  if (profile && !profile.isDeleted) return <Card profile={profile} isSelf={isSelf} relation={relation} />;
  return (
    <View style={styles.centre}>
      {profile ? (
        <Text style={styles.deleted}>{t("userCard.deleted")}</Text>
      ) : (
        <ActivityIndicator size="large" color={colors.brand} />
      )}
    </View>
  );
}

/**
 * Mounted only once there is a profile that is not deleted, so nothing in it has to check for
 * either.
 */
function Card({ profile, isSelf, relation }: { profile: Profile; isSelf: boolean; relation: PeerRelation }) {
  const { userId, name } = profile;
  const styles = useStyles();
  const navigation = useMainNavigation();
  // Undefined while the two have no direct chat. Shared media and settings need its id and are
  // left out then; writing goes by user id and works without it.
  const conversation = useDirectConversation(userId);

  const actions = resolveUserCardActions(isSelf, relation.state);
  // Any running action disables both relation rows, so a second one cannot be started from them
  // before the first has ended.
  const inert = relation.state.busy !== null;
  const run = (action: RelationAction) => alertingFailure(relation.run(action), t("common.error"));
  // Takes the place of the plain navigation in openDirectChat. When the card was opened from that
  // same chat, writing or searching goes back to it instead of stacking a second copy.
  const toChat = returningToChat(navigation);
  const write = () => openDirectChat(toChat, userId, name);
  const search = () => openDirectChat(toChat, userId, name, { startSearch: true });
  const call = (video: boolean) => void startOutgoingCall(userId, name, video);

  return (
    <ScrollView contentContainerStyle={styles.content}>
      <ProfileHeader
        profile={profile}
        onWrite={actions.message ? write : undefined}
        onCall={actions.call ? call : undefined}
      />
      {profile.about ? <About text={profile.about} /> : null}
      <ContactState offer={actions.contact} inert={inert} onAction={run} />
      {!isSelf && conversation && (
        <>
          <SharedMediaSection conversationId={conversation.id} title={name} />
          <ChatSettings conversation={conversation} onSearch={search} />
        </>
      )}
      <BlockRow offer={actions.block} inert={inert} onAction={run} />
      {!isSelf && <ReportRow userId={userId} />}
    </ScrollView>
  );
}

/**
 * Selects the stored object itself and builds no new one. The store compares results by identity,
 * so the card renders again when this conversation is replaced, but not for a change in another
 * chat.
 */
function useDirectConversation(userId: string) {
  return useChatStore(({ conversations }) => {
    const id = findDirectConversation(conversations, userId);
    return id ? conversations[id] : undefined;
  });
}

function About({ text }: { text: string }) {
  const { colors } = useTheme();
  const tile = <IconTile Icon={IconPencil} color={colors.brand} iconColor={colors.onAccent} />;
  return (
    <Panel>
      <InfoRow value={text} label={t("userCard.about")} left={tile} />
    </Panel>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  centre: { flex: 1, alignItems: "center", justifyContent: "center" },
  deleted: { color: colors.muted, fontSize: fontSize.md },
  content: { paddingBottom: spacing.xxl },
}));
