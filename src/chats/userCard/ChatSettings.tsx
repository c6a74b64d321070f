/*
 * Draws the panel of settings for one direct chat: mute, streak visibility where streaks are
 * enabled, and a search row that hands its press to the parent. The values shown come from the
 * conversation passed in and changes leave through the chat commands, so a row follows the store
 * and keeps no copy. The only local state is whether the mute sheet is open.
 */
import { useState } from "react";
import type { ConversationMeta } from "../../chatdata/model/conversation";
import { t } from "../../foundation/i18n/translate";
import { fontSize, spacing, useTheme } from "../../foundation/theme";
import { Text } from "../../foundation/trackedToolkit";
import { StreakVisibilityRow } from "../../profile/streaks/StreakVisibilityRow";
import { useStreaksEnabled } from "../../session/config/appConfigStore";
import { IconBellOff, IconSearch, IconTile, ListRow, Panel, PanelDivider } from "../../uikit/UiKit";
import { setChatMute, setChatStreakHidden } from "../actions/chatCommands";
import { MuteSheet } from "../actions/MuteSheet";
import { type MuteOption, muteStatusLine } from "../actions/mute";

/**
 * Both dividers use this one inset, so they stay in line with each other when it changes.
 */
const PAST_ICON_TILE = spacing.lg + 36 + spacing.md;

interface ChatSettingsProps {
  conversation: ConversationMeta;
  onSearch(): void;
}

/**
 * The second divider shares the condition of the streak row; outside it, two dividers would meet
 * when streaks are off.
 */
export function ChatSettings({ conversation, onSearch }: ChatSettingsProps) {
  const { colors } = useTheme();
  const hasStreaks = useStreaksEnabled();
  return (
    <Panel>
      <MuteRow conversation={conversation} />
      <PanelDivider inset={PAST_ICON_TILE} />
      {hasStreaks && (
        <>
          <StreakVisibilityRow
            hidden={conversation.streakHidden ?? false}
            onChange={(hidden) => void setChatStreakHidden(conversation.id, hidden)}
          />
          <PanelDivider inset={PAST_ICON_TILE} />
        </>
      )}
      <ListRow
        variant="flat"
        regularTitle
        title={t("userCard.searchInChat")}
        left={<IconTile Icon={IconSearch} color={colors.brand} iconColor={colors.onAccent} />}
        chevron
        onPress={onSearch}
      />
    </Panel>
  );
}

/**
 * A status line means the chat is muted. The press then clears the mute at once with null; without
 * a status it opens the sheet, and nothing is sent until an option is picked.
 */
function MuteRow({ conversation: { id, muteUntil } }: { conversation: ConversationMeta }) {
  const { colors } = useTheme();
  const [isChoosing, setChoosing] = useState(false);
  const status = muteStatusLine(muteUntil);

  function mute(option: MuteOption) {
    // Closing comes first, so the sheet does not stay open while the command runs.
    setChoosing(false);
    return setChatMute(id, option);
  }

  return (
    <>
      <ListRow
        variant="flat"
        regularTitle
        title={t("userCard.mute")}
        subtitle={status ?? undefined}
        left={<IconTile Icon={IconBellOff} color={colors.accentWarm} iconColor={colors.onAccent} />}
        right={
          <Text style={{ color: colors.muted, fontSize: fontSize.md }}>
            {status ? t("userCard.muteOn") : t("userCard.muteOff")}
          </Text>
        }
        onPress={() => (status ? setChatMute(id, null) : setChoosing(true))}
      />
      <MuteSheet visible={isChoosing} onPick={mute} onClose={() => setChoosing(false)} />
    </>
  );
}
