import { useEffect } from "react";
import { t } from "../../foundation/i18n/translate";
import { spacing } from "../../foundation/theme";
import { StatusBar, StyleSheet, View } from "../../foundation/trackedToolkit";
import { useSafeAreaInsets } from "../../platform/safeArea";
import { UserAvatar } from "../../uikit/UiKit";
import { CALL_UI } from "../conference/callUi";
import { EMPTY_SNAPSHOT } from "../conference/snapshot";
import { CONTROL_ICON_SIZE } from "../controls/audioRoutes";
import { CallControlButton } from "../controls/CallControlButton";
import { CallHeader } from "../controls/CallHeader";
import { HangUpIcon } from "../controls/HangUpIcon";
import { useWholeScreen } from "../controls/useWholeScreen";
import type { Dialling } from "../state/callStore";
import { subscribeOngoingCallActions } from "./ongoingCall";
import { takeBackOutgoingCall } from "./startOutgoingCall";
import { useFaceSize } from "./useFaceSize";

/** Stands where the call's own screen will be, until the server has answered. */
export function CallingScreen({ userId, name }: Dialling) {
  const insets = useSafeAreaInsets();
  const place = { left: insets.left + CALL_UI.columnInset, bottom: insets.bottom + spacing.xl };
  useWholeScreen();
  useEffect(() => subscribeOngoingCallActions((action) => action === "hangup" && takeBackOutgoingCall()), []);
  return (
    <View testID="calling" style={styles.screen}>
      <StatusBar barStyle="light-content" />
      <View style={[StyleSheet.absoluteFill, styles.face]}>
        <UserAvatar userId={userId} name={name} size={useFaceSize()} />
      </View>
      <CallHeader peerName={name} status="connecting" link={EMPTY_SNAPSHOT.link} />
      <View style={[styles.hangUp, place]}>
        <CallControlButton
          state="on"
          tone="danger"
          accessibilityLabel={t("call.hangup")}
          renderIcon={(color) => <HangUpIcon color={color} size={CONTROL_ICON_SIZE} />}
          onPress={takeBackOutgoingCall}
        />
      </View>
    </View>
  );
}

const styles = StyleSheet.create({
  screen: { flex: 1, backgroundColor: CALL_UI.audioBg, overflow: "hidden" },
  face: { alignItems: "center", justifyContent: "center" },
  hangUp: { position: "absolute" },
});
