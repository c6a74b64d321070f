/*
 * Shows the service's notices as a read-only thread and keeps the read mark in step with what has
 * been seen. The notices come from the store, are converted to chat messages and go to the thread,
 * which asks for older ones near its end. Mounting refreshes the history, and failures of these
 * calls go to `bestEffort` with a log text.
 */
import { useEffect, useLayoutEffect, useMemo } from "react";
import { useIsConnecting } from "../../chatdata/connection/connectionStore";
import { bestEffort } from "../../foundation/async/bestEffort";
import { t } from "../../foundation/i18n/translate";
import { fontSize, fontWeight, makeStyles, spacing } from "../../foundation/theme";
import { Text, View } from "../../foundation/trackedToolkit";
import { useMainNavigation } from "../../routes/routes";
import { useIsSeen } from "../../routes/useIsSeen";
import { ConnectingTitle, ServiceChatAvatar, VerifiedBadge } from "../../uikit/UiKit";
import { BroadcastThread } from "./BroadcastThread";
import { serviceMessageToChatMessage } from "./noticeTexts";
import { useServiceChatStore } from "./serviceChatStore";

const SERVICE_NAME = "Zuna";
const TITLE_HEIGHT = 40;

export function ServiceChatScreen() {
  const navigation = useMainNavigation();
  const { messages: notices, refresh, loadOlder, markRead } = useServiceChatStore();
  // Bound to the notices array, so a render caused by another field does not convert the whole
  // list again.
  const messages = useMemo(() => notices.map(serviceMessageToChatMessage), [notices]);
  // The notices are ordered oldest first, so the last one is the newest. It is undefined for an
  // empty chat, and then nothing is marked.
  const newestSeq = notices.at(-1)?.seq;
  const isSeen = useIsSeen();

  // A layout effect runs before painting, so the header does not first appear with another title.
  useLayoutEffect(() => navigation.setOptions({ headerTitle: () => <ServiceTitle /> }), [navigation]);
  useEffect(() => bestEffort(refresh(), "[service-chat] история не обновилась:"), [refresh]);
  // Runs when the screen comes into sight and when a newer notice arrives. An already read `seq`
  // is passed on too: `markRead` then still notes the chat as seen, but sends nothing.
  useEffect(() => {
    if (isSeen && newestSeq !== undefined)
      bestEffort(markRead(newestSeq), "[service-chat] прочтение не отправилось:");
  }, [isSeen, newestSeq, markRead]);

  return (
    <BroadcastThread
      messages={messages}
      onEndReached={() => bestEffort(loadOlder(), "[service-chat] старые сообщения не загрузились:")}
      emptyComponent={<NoNotices />}
    />
  );
}

/**
 * The connection state is read here and not in the screen, so a change of it redraws the title
 * without the thread.
 */
function ServiceTitle() {
  const styles = useStyles();
  return (
    <ConnectingTitle
      variant="inline"
      title={SERVICE_NAME}
      height={TITLE_HEIGHT}
      connecting={useIsConnecting()}
    >
      <View style={styles.title}>
        <ServiceChatAvatar size={34} />
        <Text accessibilityRole="header" numberOfLines={1} style={styles.name}>
          {SERVICE_NAME}
        </Text>
        <VerifiedBadge size={15} />
      </View>
    </ConnectingTitle>
  );
}

function NoNotices() {
  const styles = useStyles();
  return (
    <View style={styles.empty}>
      <Text style={styles.emptyText}>{t("service.empty")}</Text>
    </View>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  title: { flexDirection: "row", alignItems: "center", gap: spacing.xs },
  name: {
    maxWidth: 200,
    marginLeft: spacing.xs,
    color: colors.ink,
    fontSize: fontSize.md,
    fontWeight: fontWeight.semibold,
  },
  empty: { flex: 1, alignItems: "center", justifyContent: "center", padding: spacing.lg },
  emptyText: { color: colors.muted, fontSize: fontSize.md, textAlign: "center" },
}));
