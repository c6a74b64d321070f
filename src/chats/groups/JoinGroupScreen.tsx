/*
 * Lets the user paste an invite link, message or bare code and joins the group it leads to. The
 * text is reduced to a token on each render, and that token alone decides whether the button works
 * and whether the hint is shown. After a successful join the thread takes this screen's place.
 */
import { useState } from "react";
import { useChatStore } from "../../chatdata/chatData";
import { t } from "../../foundation/i18n/translate";
import { spacing } from "../../foundation/theme";
import { StyleSheet, View } from "../../foundation/trackedToolkit";
import { useMainNavigation } from "../../routes/routes";
import { PrimaryButton, TextField } from "../../uikit/UiKit";
import { groupActions } from "../actions/groupActions";
import { inviteTokenOf } from "./inviteToken";
import { replaceWithThread } from "./replaceWithThread";
import { useCommand } from "./useCommand";

export function JoinGroupScreen() {
  const navigation = useMainNavigation();
  const [text, setText] = useState("");
  const { busy, run } = useCommand({ once: true });
  const token = inviteTokenOf(text);

  // The return key calls this too, whatever the state of the button, so a missing token has to be
  // caught here.
  function join() {
    if (!token) return;
    void run(async () => {
      const conversationId = await groupActions.joinByInvite(token);
      // Read from the store after the join, not from the render; a conversation not there yet
      // gives an empty title.
      const title = useChatStore.getState().conversations[conversationId]?.title ?? "";
      replaceWithThread(navigation, { conversationId, title });
    });
  }

  return (
    <View style={styles.page}>
      <TextField
        value={text}
        onChangeText={setText}
        onSubmitEditing={join}
        placeholder={t("chats.joinByLinkPlaceholder")}
        hint={text.trim() && !token ? t("chats.joinCodeHint") : undefined}
        keyboardType="url"
        autoCapitalize="none"
        autoCorrect={false}
        returnKeyType="go"
      />
      <PrimaryButton title={t("chats.join")} disabled={!token} loading={busy} onPress={join} />
    </View>
  );
}

const styles = StyleSheet.create({
  page: { paddingHorizontal: spacing.lg, paddingTop: spacing.sm },
});
