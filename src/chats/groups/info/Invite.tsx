/*
 * Fetches a group's invite code on request, shows it as selectable text and offers to share or
 * reset it. Loading and resetting both end in the same token state, which decides whether the
 * block with the code is there at all. Loading goes through this component's useCommand, resetting
 * through a confirmation first.
 */
import { useState } from "react";
import { chatApi } from "../../../engine/chatApi";
import { bestEffort } from "../../../foundation/async/bestEffort";
import { t } from "../../../foundation/i18n/translate";
import { fontSize, lineHeight, MONOSPACE, makeStyles, radius, spacing } from "../../../foundation/theme";
import { Share, Text, View } from "../../../foundation/trackedToolkit";
import { SecondaryButton } from "../../../uikit/UiKit";
import { useCommand } from "../useCommand";
import { ActionRow } from "./ActionRow";
import { askFirst } from "./askFirst";

/** The code is fetched only when it is asked for, and kept nowhere but on the screen. */
export function Invite({ conversationId }: { conversationId: string }) {
  const styles = useStyles();
  // Undefined until the first successful load. Leaving the card drops it, so the next visit asks
  // the server again.
  const [token, setToken] = useState<string>();
  const { run } = useCommand();

  // Going through run is what keeps a second quick press from sending another request while the
  // first is under way.
  const load = () => run(async () => setToken((await chatApi.exportInvite(conversationId)).data.inviteToken));
  // The token is set only after the server has answered, so a refused reset leaves the old code on
  // the screen, and a successful one replaces it without another load.
  const reset = () =>
    askFirst(t("chats.inviteReset"), t("chats.inviteResetConfirm"), async () =>
      setToken((await chatApi.resetInvite(conversationId)).data.inviteToken),
    );

  return (
    <>
      <ActionRow title={t("chats.inviteLink")} chevron={!token} onPress={load} />
      {token ? (
        <View style={styles.block}>
          <Text selectable testID="inviteCode" style={styles.code}>
            {token}
          </Text>
          <View style={styles.buttons}>
            <View style={styles.button}>
              <SecondaryButton title={t("chats.inviteShare")} onPress={() => shareInvite(token)} />
            </View>
            <View style={styles.button}>
              <SecondaryButton variant="dangerOutline" title={t("chats.inviteReset")} onPress={reset} />
            </View>
          </View>
        </View>
      ) : null}
    </>
  );
}

/**
 * Sends the translated text around the code, not the code alone; whoever gets it can paste the
 * whole message, since inviteTokenOf finds the code inside.
 */
function shareInvite(token: string): void {
  bestEffort(
    Share.share({ message: t("chats.inviteShareText", { token }) }),
    "[chat] не удалось открыть окно «Поделиться»:",
  );
}

const useStyles = makeStyles(({ colors }) => ({
  block: { gap: spacing.md, paddingHorizontal: spacing.lg, paddingBottom: spacing.lg },
  code: {
    padding: spacing.md,
    borderRadius: radius.sm,
    backgroundColor: colors.surfaceMuted,
    color: colors.ink,
    fontFamily: MONOSPACE,
    fontSize: fontSize.sm,
    lineHeight: lineHeight.sm,
    textAlign: "center",
  },
  buttons: { flexDirection: "row", flexWrap: "wrap", gap: spacing.sm },
  button: { flexGrow: 1 },
}));
