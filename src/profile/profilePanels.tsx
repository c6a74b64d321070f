/*
 * Draws the panels of the profile page: details, link, phone and sign-out. Data and press handlers
 * mostly come in as props; the phone panel alone reads the app config and navigates by itself. The
 * rows share one tile size, and the divider inset is derived from it, so icons and lines stay
 * aligned across the panels.
 */
import { t } from "../foundation/i18n/translate";
import { fontSize, fontWeight, spacing, useTheme } from "../foundation/theme";
import { ActivityIndicator, Text } from "../foundation/trackedToolkit";
import { useMainNavigation } from "../routes/routes";
import type { AuthUser } from "../session/account/authUser";
import { useAppConfigStore } from "../session/config/appConfigStore";
import { SettingsRow } from "../uikit/rows/settingsRows";
import {
  type IconComponent,
  IconLink,
  IconLogout,
  IconMail,
  IconPencil,
  IconPhone,
  IconTile,
  IconUser,
  InfoRow,
  ListRow,
  Panel,
  PanelDivider,
} from "../uikit/UiKit";
import { profilePhoneRow } from "./phone/profilePhoneRow";

/**
 * DIVIDER_INSET is computed from this, so the dividers follow when the size changes.
 */
const TILE_SIZE = 36;
/** Dividers begin under the text, not under the icon. */
const DIVIDER_INSET = spacing.lg + TILE_SIZE + spacing.md;

/** The colour of a tile and that of the icon on it. */
const TONES = {
  brand: ["brand", "onAccent"],
  warm: ["accentWarm", "onAccent"],
  soft: ["brandSoft", "brand"],
  danger: ["surfaceMuted", "danger"],
} as const;

/**
 * The user name row is always present, and the optional rows bring their own dividers: the email
 * has one below it and the about text one above it. No divider is left over when either is
 * missing. An empty string counts as missing.
 */
export function DetailsPanel({ user, about }: { user: AuthUser; about: string | null }) {
  return (
    <Panel>
      {user.email ? (
        <>
          <InfoRow
            value={user.email}
            label="Email"
            left={<Tile Icon={IconMail} />}
            right={user.isEmailVerified && <Tick />}
          />
          <PanelDivider inset={DIVIDER_INSET} />
        </>
      ) : null}
      <InfoRow
        value={`@${user.userName}`}
        label={t("profile.usernameLabel")}
        left={<Tile Icon={IconUser} tone="warm" />}
      />
      {about ? (
        <>
          <PanelDivider inset={DIVIDER_INSET} />
          <InfoRow
            value={about}
            label={t("profile.aboutLabel")}
            left={<Tile Icon={IconPencil} tone="soft" />}
          />
        </>
      ) : null}
    </Panel>
  );
}

export function LinkPanel({ onPress }: { onPress(): void }) {
  return (
    <Panel>
      <SettingsRow
        Icon={IconLink}
        title={t("profileLink.row")}
        subtitle={t("profileLink.rowHint")}
        chevron
        onPress={onPress}
      />
    </Panel>
  );
}

/**
 * Builds up to three rows: the linked number, the action that opens the verification, and a bare
 * hint. profilePhoneRow decides from the number and the methods switched on in the config which
 * texts there are. The hint is the subtitle of the action if there is one, and gets a row of its
 * own otherwise.
 */
export function PhonePanel({ phoneNumber }: Pick<AuthUser, "phoneNumber">) {
  const { colors } = useTheme();
  const { navigate } = useMainNavigation();
  const methods = useAppConfigStore(({ config }) => config.features.phoneVerificationMethods);
  const { actionKey, hintKey, numberHintKey } = profilePhoneRow(phoneNumber, methods);
  const hint = hintKey ? t(hintKey) : undefined;
  // The phone icon sits on the number's row if there is a number, and moves to the action's row if
  // there is none. The divider needs both rows.
  return (
    <Panel>
      {phoneNumber ? (
        <InfoRow
          value={phoneNumber}
          label={t("profile.phoneLabel")}
          hint={numberHintKey ? t(numberHintKey) : undefined}
          left={<Tile Icon={IconPhone} />}
          right={<Tick />}
        />
      ) : null}
      {phoneNumber && actionKey ? <PanelDivider inset={DIVIDER_INSET} /> : null}
      {actionKey && (
        <ListRow
          variant="flat"
          wraps
          title={t(actionKey)}
          titleColor={colors.brand}
          subtitle={hint}
          left={!phoneNumber && <Tile Icon={IconPhone} />}
          chevron
          onPress={() => navigate("PhoneVerification")}
        />
      )}
      {!actionKey && hint ? (
        <SettingsRow Icon={IconPhone} title={t("profile.phoneLabel")} subtitle={hint} />
      ) : null}
    </Panel>
  );
}

/**
 * While busy, the row shows a spinner and has no press handler, so a second press can't start
 * another sign-out.
 */
export function SignOutPanel({ busy, onPress }: { busy: boolean; onPress(): void }) {
  const { colors } = useTheme();
  return (
    <Panel>
      <ListRow
        variant="flat"
        wraps
        title={t("profile.logoutRow")}
        titleColor={colors.danger}
        left={<Tile Icon={IconLogout} tone="danger" />}
        right={busy && <ActivityIndicator color={colors.muted} />}
        onPress={busy ? undefined : onPress}
      />
    </Panel>
  );
}

function Tile({ Icon, tone = "brand" }: { Icon: IconComponent; tone?: keyof typeof TONES }) {
  const { colors } = useTheme();
  // A tone holds the names of theme colours and not their values, so the tile takes its colours
  // from the theme in use at each render.
  const [tile, icon] = TONES[tone];
  return <IconTile Icon={Icon} size={TILE_SIZE} color={colors[tile]} iconColor={colors[icon]} />;
}

/**
 * Marks a confirmed value. The email shows it only with isEmailVerified set, whereas a phone
 * number has it whenever it is present.
 */
function Tick() {
  const { colors } = useTheme();
  return <Text style={{ color: colors.cta, fontSize: fontSize.lg, fontWeight: fontWeight.bold }}>✓</Text>;
}
