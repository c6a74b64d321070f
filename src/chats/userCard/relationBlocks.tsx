/*
 * Draws the rows of the user card that deal with the relation: the contact state, blocking and
 * reporting. The first two are given an offer that is already decided and only turn it into a
 * caption, a button or a row, passing the chosen action up. Reporting does not depend on the
 * relation and keeps its own dialog.
 */
import { useState } from "react";
import { t } from "../../foundation/i18n/translate";
import { fontSize, makeStyles, spacing, useTheme } from "../../foundation/theme";
import { Text, View } from "../../foundation/trackedToolkit";
import { IconFlag, ListRow, Panel, PrimaryButton } from "../../uikit/UiKit";
import { askBlockConfirm } from "../actions/blockConfirm";
import type { RelationAction } from "../actions/relation/peerRelationModel";
import { ReportDialog } from "../reports/ReportDialog";
import type { BlockOffer, ContactOffer } from "./userCardActions";

/**
 * Generic over the offer, so that each component can narrow its own kinds by the kind field.
 */
interface OfferProps<Offer> {
  offer: Offer;
  /** Some action on the relation is running. */
  inert: boolean;
  onAction(action: RelationAction): unknown;
}

export function ContactState({ offer, inert, onAction }: OfferProps<ContactOffer>) {
  const styles = useStyles();
  switch (offer.kind) {
    case "hidden":
      return null;
    case "inContacts":
      return <Text style={styles.caption}>{t("userCard.inContacts")}</Text>;
    case "requestSent":
      return <Text style={styles.caption}>{t("userCard.inviteSent")}</Text>;
    // Only accept and invite are left here. The kind is both the end of the title's translation
    // key and the action sent up, so a new kind with a button needs a matching key and action. The
    // spinner shows for this button's own action, while any running action disables it.
    default:
      return (
        <View style={styles.button}>
          <PrimaryButton
            title={t(`userCard.${offer.kind}`)}
            loading={offer.busy}
            disabled={inert}
            onPress={() => onAction(offer.kind)}
          />
        </View>
      );
  }
}

/**
 * Inert disables the row during any action, not just its own. The hidden case returns after the
 * hooks, which must run in the same order on every render.
 */
export function BlockRow({ offer, inert, onAction }: OfferProps<BlockOffer>) {
  const { colors } = useTheme();
  const styles = useStyles();
  if (offer.kind === "hidden") return null;
  const row =
    offer.kind === "unblock"
      ? { title: t("contacts.unblock"), titleColor: colors.brand, onPress: () => onAction("unblock") }
      : {
          title: t("chats.blockConfirm.ok"),
          titleColor: colors.danger,
          // Blocking is sent only after the user confirms it; unblocking goes out on the first
          // press.
          onPress: () => askBlockConfirm(() => onAction("block")),
        };
  return (
    <Panel style={styles.panel}>
      <ListRow {...row} variant="flat" dense regularTitle disabled={inert} />
    </Panel>
  );
}

export function ReportRow({ userId }: { userId: string }) {
  const { colors } = useTheme();
  const styles = useStyles();
  // The dialog is mounted only while this is true, so each opening starts with fresh state.
  const [isOpen, setOpen] = useState(false);
  return (
    <Panel style={styles.panel}>
      <ListRow
        variant="flat"
        dense
        regularTitle
        title={t("report.action")}
        titleColor={colors.danger}
        right={<IconFlag color={colors.danger} size={20} />}
        onPress={() => setOpen(true)}
      />
      {isOpen && <ReportDialog target={{ kind: "user", userId }} onClose={() => setOpen(false)} />}
    </Panel>
  );
}

const useStyles = makeStyles(({ colors }) => ({
  panel: { paddingVertical: spacing.xs },
  button: { marginTop: spacing.md, marginHorizontal: spacing.lg },
  caption: { marginTop: spacing.md, color: colors.muted, fontSize: fontSize.sm, textAlign: "center" },
}));
