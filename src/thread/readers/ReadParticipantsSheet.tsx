import { useEffect, useState } from "react";
import { chatApi } from "../../engine/chatApi";
import { t } from "../../foundation/i18n/translate";
import { fontSize, fontWeight, letterSpacing, makeStyles, spacing, useTheme } from "../../foundation/theme";
import { ActivityIndicator, Pressable, Text, View } from "../../foundation/trackedToolkit";
import { BottomSheet } from "../../uikit/modals/BottomSheet";
import { SheetScrollView } from "../../uikit/modals/SheetScrollView";
import { ListRow, UserAvatar } from "../../uikit/UiKit";
import type { ReadParticipant } from "../../wire/chat";
import { groupReadParticipants } from "./readStates";

interface ReadersProps {
  conversationId: string;
  sentAt: number;
  nameOf(userId: string): string;
  onUserPress?(userId: string): void;
}

type SheetState =
  { kind: "loading" } | { kind: "ready"; participants: ReadParticipant[] } | { kind: "error" };

const SECTIONS = [
  ["read", "chats.readBy"],
  ["delivered", "chats.deliveredTo"],
  ["pending", "chats.notDelivered"],
] as const;

export function ReadParticipantsSheet({
  visible,
  onClose,
  ...readers
}: ReadersProps & { visible: boolean; onClose(): void }) {
  const styles = useStyles();
  return (
    <BottomSheet visible={visible} onClose={onClose} sheetStyle={styles.sheet}>
      <Text accessibilityRole="header" style={styles.title}>
        {t("chats.whoRead")}
      </Text>
      {visible && <Readers key={readers.conversationId} {...readers} />}
    </BottomSheet>
  );
}

/** Mounted anew for every opening, so that an old list is never shown for a new message. */
function Readers({ conversationId, sentAt, nameOf, onUserPress }: ReadersProps) {
  const { colors } = useTheme();
  const styles = useStyles();
  const { state, retry } = useReadMarks(conversationId);

  if (state.kind === "loading") return <ActivityIndicator color={colors.brand} style={styles.notice} />;
  if (state.kind === "error") {
    return (
      <Pressable accessibilityRole="button" onPress={retry} style={styles.notice}>
        <Text style={styles.noticeText}>{t("chats.readByLoadFailed")}</Text>
      </Pressable>
    );
  }

  const members = groupReadParticipants(state.participants, sentAt);
  const sections = SECTIONS.filter(([readState]) => members[readState].length > 0);
  if (sections.length === 0) {
    return (
      <View style={styles.notice}>
        <Text style={styles.noticeText}>{t("chats.readByNobody")}</Text>
      </View>
    );
  }
  return (
    <SheetScrollView bounces={false}>
      {sections.map(([readState, title]) => (
        <View key={readState}>
          <Text style={styles.sectionTitle}>{t(title)}</Text>
          {members[readState].map((userId) => (
            <ListRow
              key={userId}
              variant="flat"
              dense
              title={nameOf(userId)}
              left={<UserAvatar userId={userId} name={nameOf(userId)} size={40} />}
              onPress={onUserPress && (() => onUserPress(userId))}
            />
          ))}
        </View>
      ))}
    </SheetScrollView>
  );
}

function useReadMarks(conversationId: string) {
  const [state, setState] = useState<SheetState>({ kind: "loading" });
  const isLoading = state.kind === "loading";

  useEffect(() => {
    if (!isLoading) return;
    chatApi.getReadParticipants(conversationId).then(
      ({ data }) => setState({ kind: "ready", participants: data.participants }),
      (error: unknown) => {
        console.warn("[chat] кто прочитал — не загрузилось:", error);
        setState({ kind: "error" });
      },
    );
  }, [conversationId, isLoading]);

  return { state, retry: () => setState({ kind: "loading" }) };
}

const useStyles = makeStyles(({ colors }) => ({
  sheet: { maxHeight: "70%", borderTopLeftRadius: 20, borderTopRightRadius: 20 },
  title: {
    paddingHorizontal: spacing.lg,
    paddingVertical: spacing.sm,
    color: colors.ink,
    fontSize: fontSize.md,
    fontWeight: fontWeight.semibold,
  },
  sectionTitle: {
    paddingHorizontal: spacing.lg,
    paddingTop: spacing.md,
    paddingBottom: spacing.xs,
    color: colors.muted,
    fontSize: fontSize.xs,
    fontWeight: fontWeight.semibold,
    letterSpacing: letterSpacing.caps,
    textTransform: "uppercase",
  },
  notice: { minHeight: 96, justifyContent: "center", paddingHorizontal: spacing.xl },
  noticeText: { color: colors.muted, fontSize: fontSize.sm, textAlign: "center" },
}));
