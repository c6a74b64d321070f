import { useEffect, useState } from "react";
import { useChatStore } from "../../chatdata/chatData";
import { t } from "../../foundation/i18n/translate";
import { fontSize, radius, spacing } from "../../foundation/theme";
import { Pressable, StyleSheet, Text, View, type ViewStyle } from "../../foundation/trackedToolkit";
import { setTimer } from "../../platform/clock";
import { useSafeAreaInsets } from "../../platform/safeArea";
import { TextAction } from "../../uikit/buttons/TextAction";
import { IconClose } from "../../uikit/UiKit";
import { CALL_UI } from "../conference/callUi";
import { type IncomingGroupCallRecord, useCallStore } from "../state/callStore";
import { declineInvite, switchToInvite } from "./groupCallActions";
import { dismissGroupCallInvite } from "./invites";
import { inviteBannerTtlMs } from "./rules";

/**
 * The call's status line lies beneath, and must not be read through the banner. The toolkit's types do not know
 * the property.
 */
const BLURRING = { backdropFilter: "blur(12px)" } as ViewStyle;

interface BannerProps {
  /** Completes once the running call has been left. */
  onLeaveCurrent(): Promise<void>;
}

/** Floats over a running call while a group rings for the user. */
export function IncomingGroupCallBanner({ onLeaveCurrent }: BannerProps) {
  const invite = useCallStore((state) => state.incomingGroupCall);
  return invite && <Banner key={invite.callId} invite={invite} onLeaveCurrent={onLeaveCurrent} />;
}

function Banner({ invite, onLeaveCurrent }: BannerProps & { invite: IncomingGroupCallRecord }) {
  const { callId, conversationId, expiresAt } = invite;
  const insets = useSafeAreaInsets();
  const chatTitle = useChatStore((state) => state.conversations[conversationId]?.title);
  const [isSwitching, setIsSwitching] = useState(false);
  const title = invite.title || chatTitle || t("groupCall.untitled");

  useEffect(() => {
    if (isSwitching) return;
    return setTimer(
      () => dismissGroupCallInvite({ callId, expiresAt }, "дозвенел (плашка во время звонка)"),
      inviteBannerTtlMs(expiresAt),
    );
  }, [callId, expiresAt, isSwitching]);

  function switchCalls() {
    setIsSwitching(true);
    void switchToInvite(invite, title, onLeaveCurrent);
  }

  const place = {
    top: insets.top + CALL_UI.bannerTop,
    left: insets.left + spacing.lg,
    right: insets.right + spacing.lg,
  };
  return (
    <View accessibilityLiveRegion="polite" style={[styles.banner, BLURRING, place]}>
      <Text numberOfLines={2} style={styles.text}>
        {t("groupCall.banner", { title })}
      </Text>
      <TextAction
        label={t("groupCall.bannerGo")}
        color={CALL_UI.speakingText}
        disabled={isSwitching}
        onPress={switchCalls}
      />
      <Pressable
        accessibilityRole="button"
        accessibilityLabel={t("call.decline")}
        hitSlop={8}
        disabled={isSwitching}
        onPress={() => declineInvite(invite)}
      >
        <IconClose size={20} color={CALL_UI.headerSubText} />
      </Pressable>
    </View>
  );
}

const styles = StyleSheet.create({
  banner: {
    position: "absolute",
    flexDirection: "row",
    alignItems: "center",
    gap: spacing.lg,
    paddingVertical: spacing.md,
    paddingHorizontal: spacing.lg,
    borderRadius: radius.md,
    backgroundColor: CALL_UI.hintBg,
  },
  text: { flex: 1, fontSize: fontSize.sm, color: CALL_UI.headerText },
});
