/*
 * Shows the header's call button and turns a press into one of the options it was given. What may
 * be chosen is decided by the caller; the number of options decides how the button behaves. With
 * one it reports that option directly, with several it opens a menu whose items report theirs.
 */
import { useState } from "react";
import { t } from "../../foundation/i18n/translate";
import { useTheme } from "../../foundation/theme";
import { Pressable, StyleSheet } from "../../foundation/trackedToolkit";
import { DropdownMenu } from "../../uikit/modals/DropdownMenu";
import { SheetItem } from "../../uikit/modals/SheetItem";
import { IconCall, IconChevronDown, IconVideo } from "../../uikit/UiKit";
import type { ChatCallOption } from "./callOptions";

interface CallMenuButtonProps {
  options: readonly ChatCallOption[];
  onSelect(option: ChatCallOption): void;
  /** A call runs in the conversation. */
  active?: boolean;
}

const OPTIONS = {
  audio: { label: "call.voiceCall", Icon: IconCall },
  video: { label: "call.videoCall", Icon: IconVideo },
  groupStart: { label: "groupCall.start", Icon: IconCall },
  groupJoin: { label: "groupCall.join", Icon: IconCall },
} as const;

/** A single option is taken at once; several open a menu. */
export function CallMenuButton({ options, onSelect, active = false }: CallMenuButtonProps) {
  const { colors } = useTheme();
  const [menuOpen, setMenuOpen] = useState(false);
  // Without options the button stays as long as a call runs: disabled, with a filled icon, as a
  // sign of the call that the user is already in.
  if (options.length === 0 && !active) return null;
  // Set for exactly one option. It gives the button that option's own label, such as the one for
  // joining, and lets a press skip the menu.
  const only = options.length === 1 ? options[0] : undefined;

  // Used by the menu items only. The menu is closed first, so it is not left open over whatever
  // the choice brings up.
  function select(option: ChatCallOption) {
    setMenuOpen(false);
    onSelect(option);
  }

  return (
    <>
      <Pressable
        accessibilityRole="button"
        accessibilityLabel={t(only ? OPTIONS[only].label : "call.audioCall")}
        disabled={options.length === 0}
        hitSlop={8}
        onPress={() => (only ? onSelect(only) : setMenuOpen(true))}
        style={styles.button}
      >
        <IconCall color={colors.brand} size={22} filled={active} />
        {options.length > 1 && <IconChevronDown color={colors.brand} size={16} />}
      </Pressable>
      <DropdownMenu visible={menuOpen} onClose={() => setMenuOpen(false)}>
        {options.map((option) => (
          <SheetItem
            key={option}
            label={t(OPTIONS[option].label)}
            Icon={OPTIONS[option].Icon}
            onPress={() => select(option)}
          />
        ))}
      </DropdownMenu>
    </>
  );
}

const styles = StyleSheet.create({ button: { flexDirection: "row", alignItems: "center" } });
