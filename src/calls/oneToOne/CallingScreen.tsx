import { useEffect } from "react";
import { useChatStore } from "../../chatdata/chatData";
import { t } from "../../foundation/i18n/translate";
import { spacing } from "../../foundation/theme";
import { StatusBar, StyleSheet, View } from "../../foundation/trackedToolkit";
import { useSafeAreaInsets } from "../../platform/safeArea";
import { Avatar, UserAvatar } from "../../uikit/UiKit";
import { CALL_UI } from "../conference/callUi";
import { EMPTY_SNAPSHOT } from "../conference/snapshot";
import { CONTROL_ICON_SIZE } from "../controls/audioRoutes";
import { CallControlButton } from "../controls/CallControlButton";
import { CallHeader } from "../controls/CallHeader";
import { HangUpIcon } from "../controls/HangUpIcon";
import { useWholeScreen } from "../controls/useWholeScreen";
import type { Dialling, Joining } from "../state/callStore";
import { subscribeOngoingCallActions } from "./ongoingCall";
import { takeBackCall } from "./startOutgoingCall";
import { useFaceSize } from "./useFaceSize";

/** Stands where the call's own screen will be, until the server has answered, and over one that is being left for it. */
export function CallingScreen({ call }: { call: Dialling | Joining }) {
  const insets = useSafeAreaInsets();
  const size = useFaceSize();
  const place = { left: insets.left + CALL_UI.columnInset, bottom: insets.bottom + spacing.xl };
  useWholeScreen();
  useEffect(() => subscribeOngoingCallActions((action) => action === "hangup" && takeBackCall()), []);
  return (
    <View testID="calling" style={[StyleSheet.absoluteFill, styles.screen]}>
      <StatusBar barStyle="light-content" />
      <View style={[StyleSheet.absoluteFill, styles.face]}>
        {"userId" in call ? (
          <UserAvatar userId={call.userId} name={call.name} size={size} />
        ) : (
          <GroupFace {...call} size={size} />
        )}
      </View>
      <CallHeader peerName={call.name} status="connecting" link={EMPTY_SNAPSHOT.link} />
      <View style={[styles.hangUp, place]}>
        <CallControlButton
          state="on"
          tone="danger"
          accessibilityLabel={t("call.hangup")}
          renderIcon={(color) => <HangUpIcon color={color} size={CONTROL_ICON_SIZE} />}
          onPress={takeBackCall}
        />
      </View>
    </View>
  );
}

function GroupFace({ conversationId, name, size }: Joining & { size: number }) {
  const avatarId = useChatStore((state) => state.conversations[conversationId]?.avatarId);
  return <Avatar userId={conversationId} name={name} avatarId={avatarId} size={size} />;
}

const styles = StyleSheet.create({
  screen: { backgroundColor: CALL_UI.audioBg, overflow: "hidden" },
  face: { alignItems: "center", justifyContent: "center" },
  hangUp: { position: "absolute" },
});
