import type { ReactNode } from "react";
import type { ConversationMeta } from "../../../chatdata/model/conversation";
import { t } from "../../../foundation/i18n/translate";
import { Pressable } from "../../../foundation/trackedToolkit";
import { StreakStageBump } from "../../../profile/streaks/StreakStageBump";
import type { StreakLook } from "../../../profile/streaks/streakLook";
import { useIsSeen } from "../../../routes/useIsSeen";
import { StreakIndicator } from "../../../uikit/UiKit";
import type { RowActions } from "../listItems";

/** An avatar is large: it grows less than a glyph does. */
export const RING_BUMP_SCALE = 1.12;

/** The name line centres what it holds, while a glyph is drawn to stand on the baseline. */
const ON_BASELINE = { top: -4 };

interface StreakProps {
  meta: ConversationMeta;
  /** A picker or a disabled list celebrates nothing and opens no sheet. */
  inert: boolean;
}

interface BumpProps extends StreakProps {
  scale?: number;
  children: ReactNode;
}

export function StreakBump({ streak, ...props }: BumpProps & { streak: StreakLook | undefined }) {
  return streak ? <BumpWhileSeen {...props} streak={streak} /> : props.children;
}

/** A component of its own, so that a change of sight redraws only the rows that have a streak. */
function BumpWhileSeen({ meta, streak, inert, scale, children }: BumpProps & { streak: StreakLook }) {
  const enabled = useIsSeen() && !inert && streak.celebrate;
  return (
    <StreakStageBump conversationId={meta.id} stage={streak.view.stage} enabled={enabled} scale={scale}>
      {children}
    </StreakStageBump>
  );
}

interface GlyphProps extends StreakProps {
  streak: StreakLook;
  backdrop: string;
  actions: RowActions;
}

/** Has no role: it stands inside the row's button. */
export function StreakGlyph({ meta, streak, inert, backdrop, actions }: GlyphProps) {
  const { kind, stage } = streak.view;
  return (
    <StreakBump meta={meta} streak={streak} inert={inert}>
      <Pressable
        accessibilityLabel={t("streak.card.title")}
        hitSlop={8}
        style={ON_BASELINE}
        disabled={inert}
        onPress={() => actions.openStreak(meta.id)}
        onLongPress={() => actions.holdChat(meta)}
      >
        <StreakIndicator style={meta.streak?.style} kind={kind} stage={stage} backdrop={backdrop} />
      </Pressable>
    </StreakBump>
  );
}
