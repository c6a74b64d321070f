/*
 * Shows a profile link as a QR code and as selectable text, with buttons to share or copy it. The
 * code, the text, the shared message and the clipboard all use the same `link` prop, so they
 * cannot differ. The only state is whether the link was copied since the sheet was opened, and it
 * picks the label of the copy button.
 */
import { useState } from "react";
import { bestEffort } from "../foundation/async/bestEffort";
import { t } from "../foundation/i18n/translate";
import { fontSize, fontWeight, lineHeight, makeStyles, radius } from "../foundation/theme";
import { Share, Text, View } from "../foundation/trackedToolkit";
import { setString } from "../platform/clipboard";
import { DialogModal } from "../uikit/modals/DialogModal";
import { PrimaryButton, QrCode, SecondaryButton } from "../uikit/UiKit";

interface ProfileLinkSheetProps {
  visible: boolean;
  userName: string;
  link: string;
  onClose(): void;
}

const QR_SIZE = 232;

export function ProfileLinkSheet({ visible, userName, link, onClose }: ProfileLinkSheetProps) {
  const styles = useStyles();
  const [isCopied, setCopied] = useState(false);
  // Resets the label during render once the sheet is hidden, so the next opening starts with the
  // copy label. The check of isCopied is needed: setting state on each render would loop without
  // end.
  if (isCopied && !visible) setCopied(false);

  function share(): void {
    const message = t("profileLink.shareText", { link });
    // The share promise is handed over, not awaited, so the sheet stays usable meanwhile.
    bestEffort(Share.share({ message }), "[profile] не удалось поделиться ссылкой:");
  }

  function copy(): void {
    setString(link);
    setCopied(true);
  }

  return (
    <DialogModal visible={visible} onClose={onClose}>
      <Text accessibilityRole="header" style={styles.title}>
        @{userName}
      </Text>
      <Text style={styles.hint}>{t("profileLink.hint")}</Text>
      <View testID="profile-qr" style={styles.code}>
        <QrCode value={link} size={QR_SIZE} />
      </View>
      <Text selectable numberOfLines={1} adjustsFontSizeToFit minimumFontScale={0.7} style={styles.link}>
        {link}
      </Text>
      <PrimaryButton title={t("profileLink.share")} onPress={share} />
      <SecondaryButton title={t(isCopied ? "profileLink.copied" : "profileLink.copy")} onPress={copy} />
    </DialogModal>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  title: { color: colors.ink, fontSize: fontSize.lg, fontWeight: fontWeight.bold, textAlign: "center" },
  hint: { color: colors.muted, fontSize: fontSize.sm, lineHeight: lineHeight.sm, textAlign: "center" },
  code: { alignSelf: "center", borderRadius: radius.md, overflow: "hidden" },
  link: { flexShrink: 0, color: colors.brand, fontSize: fontSize.sm, textAlign: "center" },
}));
