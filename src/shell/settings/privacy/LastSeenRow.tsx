/*
 * Shows who may see when the user was last online, and lets the user change it through an alert
 * with one button per audience. The hook reads the setting at each focus of the page and sends a
 * new choice to the server. Both paths end in the same state, from which the subtitle is built.
 */
import { useCallback, useState } from "react";
import { presenceApi } from "../../../chatdata/directory/presenceApi";
import { lastSeenPrivacyLabel } from "../../../chats/presence/statusLine";
import { bestEffort } from "../../../foundation/async/bestEffort";
import { alertFailure } from "../../../foundation/errors/alertFailure";
import { t } from "../../../foundation/i18n/translate";
import { Alert } from "../../../foundation/trackedToolkit";
import { useFocusEffect } from "../../../platform/navigation";
import { SettingsRow } from "../../../uikit/rows/settingsRows";
import { IconUser } from "../../../uikit/UiKit";
import type { Privacy } from "../../../wire/account";

type Audience = Privacy["lastSeen"];

/**
 * The order here is the order of the buttons in the alert, where cancel follows them.
 */
const AUDIENCES: readonly Audience[] = ["contacts", "nobody"];

export function LastSeenRow() {
  const { lastSeen, choose } = useLastSeen();

  function ask() {
    Alert.alert(t("settings.lastSeen.title"), t("settings.lastSeen.hint"), [
      ...AUDIENCES.map((who) => ({ text: lastSeenPrivacyLabel(who), onPress: () => void choose(who) })),
      { text: t("common.cancel"), style: "cancel" },
    ]);
  }

  // Until a first answer has come, lastSeen is undefined and the loading text stands in, also when
  // that read has failed.
  const subtitle = lastSeen
    ? t("settings.lastSeen.subtitle", { who: lastSeenPrivacyLabel(lastSeen) })
    : t("settings.lastSeen.subtitleLoading");
  return (
    <SettingsRow
      Icon={IconUser}
      title={t("settings.lastSeen.title")}
      subtitle={subtitle}
      chevron
      onPress={ask}
    />
  );
}

/** The setting lives on the server: what shows is always its answer, never what was asked for. */
function useLastSeen() {
  const [lastSeen, setLastSeen] = useState<Audience>();

  useFocusEffect(
    useCallback(() => {
      // A failed read raises no alert and leaves the last value in place; the next focus tries
      // again.
      const reading = presenceApi.getPrivacy().then(({ data }) => setLastSeen(data.lastSeen));
      bestEffort(reading, "[presence] настройка приватности не прочитана:");
    }, []),
  );

  async function choose(audience: Audience) {
    try {
      const { data } = await presenceApi.setPrivacy({ lastSeen: audience });
      setLastSeen(data.lastSeen);
    } catch (error) {
      // The state is not touched here, so the row goes on showing the last answer.
      alertFailure(error, t("settings.lastSeen.failed"));
    }
  }

  return { lastSeen, choose };
}
