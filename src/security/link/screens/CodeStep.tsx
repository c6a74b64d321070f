/*
 * Turns a scanned or typed text into a resolved link request and hands it to the parent through
 * `onResolved`. Both ways meet in `follow`, which takes the sorted entry: one for the admin
 * console leads to its login, an invalid one shows its text, and a link is looked up on the
 * server. Nothing is approved here.
 */
import { useEffect, useState } from "react";
import { extractApiError } from "../../../foundation/errors/apiError";
import { t } from "../../../foundation/i18n/translate";
import { View } from "../../../foundation/trackedToolkit";
import { os } from "../../../platform/device";
import { useMainNavigation } from "../../../routes/routes";
import { useBusyFlag, whileBusy } from "../../../uikit/forms/busyFlag";
import { IconScanQr, InlineNotice, SecondaryButton, TextField } from "../../../uikit/UiKit";
import { FlowHeading } from "../../FlowPage";
import { RoundBadge } from "../../RoundBadge";
import { type ResolvedLinkRequest, resolveLinkRequest } from "../phoneSide";
import { CAMERA_DENIED, hasCode, isQrScannerAvailable, scanQr } from "../qrScanner";
import { type Entry, readScanned, readTyped } from "./readEntry";

/** The user scans or types what the other screen shows. */
export function CodeStep({ onResolved }: { onResolved(request: ResolvedLinkRequest): void }) {
  const navigation = useMainNavigation();
  const { loading, setLoading } = useBusyFlag();
  const [canScan, setCanScan] = useState(false);
  const [typed, setTyped] = useState("");
  const [error, setError] = useState<string>();
  // The scan button stays hidden until this answer comes, so typing works from the start.
  useEffect(() => void isQrScannerAvailable().then(setCanScan), []);

  async function follow(entry: Entry): Promise<void> {
    // `replace` puts the login in this screen's place, so going back from it does not return here.
    if (entry.kind === "console") return navigation.replace("AdminLogin", entry.params);
    if (entry.kind === "invalid") return setError(t(entry.text));
    // An earlier message goes before the lookup starts, so an error that is seen during or after
    // it belongs to this entry.
    setError(undefined);
    await whileBusy(
      setLoading,
      () => resolveLinkRequest(entry.source).then(onResolved),
      (failure) => setError(extractApiError(failure, t("deviceLink.requestFailed"))),
    );
  }

  async function scan(): Promise<void> {
    try {
      const text = await scanQr();
      // Null means that the user closed the scanner. That is no failure, and a message already on
      // the screen stays.
      if (text !== null) await follow(readScanned(text));
    } catch (failure) {
      // Only the refused camera has a code of its own to tell it by; what else is caught here gets
      // the general scanner text.
      setError(t(hasCode(failure, CAMERA_DENIED) ? "deviceLink.cameraDenied" : "deviceLink.scannerFailed"));
    }
  }

  // The keyboard's submit key calls this without going through the button, so the check stands
  // here to keep a second submit from starting another lookup while one runs.
  const submit = () => loading || follow(readTyped(typed));
  return (
    <>
      <FlowHeading picture={<RoundBadge Icon={IconScanQr} />} text={t("deviceLink.intro")} />
      <View>
        <TextField
          label={t("deviceLink.codeLabel")}
          placeholder="ABCD-EFGH"
          value={typed}
          onChangeText={setTyped}
          onSubmitEditing={submit}
          autoCapitalize="characters"
          autoCorrect={false}
          spellCheck={false}
          autoComplete="off"
          importantForAutofill="no"
          keyboardType={os === "android" ? "visible-password" : "ascii-capable"}
          action={canScan ? { icon: IconScanQr, label: t("deviceLink.scan"), onPress: scan } : undefined}
        />
        <SecondaryButton title={t("deviceLink.continue")} loading={loading} onPress={submit} />
      </View>
      {error && <InlineNotice text={error} />}
    </>
  );
}
