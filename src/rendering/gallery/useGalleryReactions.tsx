/*
 * Builds the reactions part of the gallery's bottom bar and, apart from it, the layer that opens
 * over the page to choose or inspect reactions. The open layer is state of the caller, handed in
 * as `layer` and `setLayer`, so the code here only maps each value to what is drawn. The add
 * button opens the quick bar, which can hand over to the full picker, while the chips open the
 * list of reactors. A tap on a chip and a choice in either picker all end in `pick`, which closes
 * the layer before it sends the reaction.
 */
import type { ReactNode } from "react";
import type { ChatMessage } from "../../chatdata/model/message";
import { allReactors, canAddReaction, type ReactionSummary } from "../../chatdata/reactions/reactionRules";
import type { AuthorName } from "../../chats/contacts/useAuthorName";
import { t } from "../../foundation/i18n/translate";
import { makeStyles, radius, spacing, useTheme } from "../../foundation/theme";
import { StyleSheet, View } from "../../foundation/trackedToolkit";
import { useSafeAreaInsets } from "../../platform/safeArea";
import { GlyphButton } from "../../uikit/buttons/GlyphButton";
import { PAGE_COLUMN } from "../../uikit/frames/pageColumn";
import { ActionSheetLayer } from "../../uikit/modals/ActionSheetLayer";
import { Backdrop } from "../../uikit/modals/Backdrop";
import { IconReactionAdd } from "../../uikit/UiKit";
import { ReactionBar } from "../reactions/ReactionBar";
import { ReactionChips } from "../reactions/ReactionChips";
import { ReactionPickerLayer } from "../reactions/ReactionPicker";
import type { GalleryHost } from "./galleryProps";
import { useMessageReactions } from "./useMessageReactions";

/** A picker, or the list of those who gave these reactions. */
export type ReactionLayer = "quick" | "all" | readonly ReactionSummary[];

interface Options {
  host: GalleryHost;
  message: ChatMessage | undefined;
  nameOf: AuthorName;
  layer: ReactionLayer | undefined;
  /**
   * `undefined` closes whatever layer is open.
   */
  setLayer(layer: ReactionLayer | undefined): void;
}

/** The row of the bottom bar, absent when it has nothing to show, and the layer that it has opened. */
export function useGalleryReactions({ host, message, nameOf, layer, setLayer }: Options) {
  const styles = useStyles();
  const { ink } = useTheme().colors.gallery;
  const { chipsOf, react } = useMessageReactions(host.conversationId);
  const chips = chipsOf(message);
  // The message is tested before `canAddReaction` runs, so that function gets a real one. A
  // read-only host loses only the add button; chips that exist are still drawn.
  const canAdd = !host.readOnly && message !== undefined && canAddReaction(message, chips);

  // Chips stay pressable in a read-only gallery, so `readOnly` is tested again here and not just
  // where the add button is drawn. The layer closes even when nothing is sent.
  function pick(emoji: string) {
    setLayer(undefined);
    if (message && !host.readOnly) react(message, emoji);
  }

  // Without chips and without the right to add, this is `false` and not an empty view, so the
  // caller can test it to leave the row out.
  const row: ReactNode = (canAdd || chips.length > 0) && (
    <View style={styles.row}>
      {canAdd && (
        <GlyphButton
          Icon={IconReactionAdd}
          label={t("chats.reactions.add")}
          color={ink}
          size={26}
          onPress={() => setLayer("quick")}
        />
      )}
      <ReactionChips
        chips={chips}
        placement="standalone"
        collapse
        style={styles.chips}
        nameOf={nameOf}
        onPress={pick}
        onLongPress={(emoji) => setLayer(chips.filter((chip) => chip.emoji === emoji))}
        onMore={() => setLayer(chips)}
      />
    </View>
  );

  return { row, layer: layer && <Layer layer={layer} nameOf={nameOf} setLayer={setLayer} onPick={pick} /> };
}

interface LayerProps extends Pick<Options, "nameOf" | "setLayer"> {
  layer: ReactionLayer;
  onPick(emoji: string): void;
}

function Layer({ layer, nameOf, setLayer, onPick }: LayerProps) {
  const styles = useStyles();
  const { bottom } = useSafeAreaInsets();
  // Passing `undefined` is the one way out for the pickers and the sheet alike, since this
  // component holds no state of its own.
  const close = () => setLayer(undefined);

  if (layer === "all") return <ReactionPickerLayer onClose={close} onPick={onPick} />;
  if (layer === "quick") {
    return (
      <View style={[StyleSheet.absoluteFill, styles.quickLayer]}>
        <Backdrop color="transparent" onPress={close} />
        <View style={[styles.quickSheet, { paddingBottom: bottom + spacing.sm }]}>
          <ReactionBar mine={[]} onPick={onPick} onMore={() => setLayer("all")} />
        </View>
      </View>
    );
  }
  // Once both picker names are ruled out, the layer is an array of summaries. Each reactor becomes
  // one line, the emoji before the name, and a tap on a line does no more than close the sheet.
  const items = allReactors(layer).map(({ emoji, userId }) => ({
    label: `${emoji}  ${nameOf(userId)}`,
    onPress: close,
  }));
  return <ActionSheetLayer onClose={close} items={items} bottomInset={bottom} />;
}

const useStyles = makeStyles(({ colors }) => ({
  row: {
    minHeight: 36,
    flexDirection: "row",
    alignItems: "center",
    gap: spacing.md,
    paddingHorizontal: spacing.lg,
  },
  chips: { flex: 1, marginTop: 0 },
  quickLayer: { justifyContent: "flex-end" },
  quickSheet: {
    ...PAGE_COLUMN,
    paddingTop: spacing.sm,
    borderTopLeftRadius: radius.lg,
    borderTopRightRadius: radius.lg,
    backgroundColor: colors.surface,
  },
}));
